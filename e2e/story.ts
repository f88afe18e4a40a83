/** A text of chapters and paragraphs for a book. Every sentence has a number, so a page tells where it stands. */
export function story(name: string, sentences: number): string {
  let text = "";
  for (let number = 1; number <= sentences; number += 1) {
    if (number % 60 === 1) text += `${number > 1 ? "\n\n" : ""}Chapter ${Math.ceil(number / 60)}\n\n`;
    else text += number % 7 === 0 ? "\n\n" : " ";
    text += `${name} went on${", and on".repeat(number % 5)} at number ${number}.`;
  }
  return text;
}
