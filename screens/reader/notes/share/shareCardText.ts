/** The text, cut after so many characters, with an ellipsis in place of the rest. */
export function truncateText(text: string | null | undefined, length: number): string {
  const characters = Array.from(text ?? "");
  return characters.length > length ? `${characters.slice(0, length).join("").trimEnd()}…` : characters.join("");
}

const ROMAN = Object.entries({
  M: 1000,
  CM: 900,
  D: 500,
  CD: 400,
  C: 100,
  XC: 90,
  L: 50,
  XL: 40,
  X: 10,
  IX: 9,
  V: 5,
  IV: 4,
  I: 1,
});

export function romanNumeral(number: number): string {
  let left = Math.max(1, Math.min(3999, number));
  let numeral = "";
  for (const [symbol, value] of ROMAN) {
    for (; left >= value; left -= value) numeral += symbol;
  }
  return numeral;
}

/** The text with its first word in capitals, as chapters of old books begin. */
export function withCapitalLead(text: string): string {
  return text.replace(/^\p{L}+/u, (word) => word.toUpperCase());
}

/** The day by the reader's calendar, as in "2027.01.02". */
export function cardDate(createdAt: string): string {
  const date = new Date(createdAt);
  const parts = [date.getMonth() + 1, date.getDate()].map((part) => String(part).padStart(2, "0"));
  return [date.getFullYear(), ...parts].join(".");
}
