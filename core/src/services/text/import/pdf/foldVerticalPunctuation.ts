const VERTICAL_FORMS = "︐︑︒︓︔︕︖︗︘︙︰︱︲︳︴︵︶︷︸︹︺︻︼︽︾︿﹀﹁﹂﹃﹄﹇﹈";
const HORIZONTAL_FORMS = "，、。：；！？〖〗…‥—–＿＿（）｛｝〔〕【】《》〈〉「」『』［］";

const FORMS = new Map([...VERTICAL_FORMS].map((form, at) => [form, HORIZONTAL_FORMS.charAt(at)]));
const VERTICAL = new RegExp(`[${VERTICAL_FORMS}]`, "g");

/** Vertical text is set with punctuation of its own. Each mark becomes the ordinary one, so offsets stay. */
export function foldVerticalPunctuation(text: string): string {
  return text.replace(VERTICAL, (form) => FORMS.get(form) ?? form);
}
