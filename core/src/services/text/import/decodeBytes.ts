/** What western languages were written in before Windows, and what the platform doesn't know. */
export const DOS_LATIN = "ibm850";
/** From 0x80 on. */
const DOS_CHARACTERS =
  "ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜø£Ø×ƒáíóúñÑªº¿®¬½¼¡«»░▒▓│┤ÁÂÀ©╣║╗╝¢¥┐└┴┬├─┼ãÃ╚╔╩╦╠═╬¤ðÐÊËÈıÍÎÏ┘┌█▄¦Ì▀ÓßÔÒõÕµþÞÚÛÙýÝ¯´\u00ad±‗¾¶§÷¸°¨·¹³²■\u00a0";

/** Fails for an encoding that doesn't exist. */
export function decodeBytes(encoding: string, bytes: Uint8Array): string {
  if (encoding !== DOS_LATIN) return new TextDecoder(encoding).decode(bytes);
  const marked = new TextDecoder("x-user-defined").decode(bytes);
  return marked.replace(/[\uf780-\uf7ff]/g, (character) => DOS_CHARACTERS.charAt(character.charCodeAt(0) - 0xf780));
}
