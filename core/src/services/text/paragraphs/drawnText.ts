import { FILLER, type MarkedSentence, withAuthorsMarks } from "../sentences/authorsMarks.ts";

/** A blank at which no line may end, such as those in « Oui ! » or in an ellipsis. Many texts have plain ones there. */
const BLANK_BESIDE_MARK = /(?<=(?:^|\s)«) | (?=[!?:;]|\.(?!\p{N})|»(?:[\s\p{P}]|$))/gu;
/** Tells quickly of most sentences that they have no such blank. */
const MAY_HAVE_BLANK_BESIDE_MARK = /« | [!?:;.»]/;

/** How authors indent a paragraph; in a program, whose lines all stand in like that, the second is its own. */
const INDENT = /^\u3000+/;
const INDENT_OF_PROSE = /^ *[\u3000\u00A0][\u3000\u00A0 ]*/;
const LINE_OF_PROGRAM = /\n\u00A0/;

/** Of several blanks one is seen, and none at either end of a line. */
const UNSEEN_BLANKS = /(?<=[ \t\f\r])[ \t\f\r]+|(?<![^\n])[ \t\f\r]+|[^\S\n\u00A0]+(?![^\n])/g;

/** Two hyphens for a dash. Before a small letter they may be those of an option. */
const TYPED_DASH = /(?<!-|<!?)--(?![->]|(?<=(?:^|[\s“([])["']?--)\p{Ll})/gu;
/** What commands have, beside which two hyphens mean something else: options, variables, other signs. */
const COMMAND = /(?:^|[\s([])["'`]?--?\p{Ll}[\p{L}-]*(?=[=\s"'`)\].,;:]|$)|[`$<>{}\\=|@~^]/u;
/** So many of the lines with two hyphens may look like commands in a novel; in a manual there are more. */
const MOST_COMMANDS = 0.3;

/** Whether two hyphens stand for a dash in the open book. */
let hasTypedDashes = false;

/** Has to be called before anything of a book is drawn or measured: in a manual, two hyphens are drawn as they are. */
export function setTypedDashes(rawContent: string): void {
  const lines = rawContent.includes("--") ? rawContent.split("\n").filter((line) => line.includes("--")) : [];
  const commands = lines.filter((line) => COMMAND.test(line));
  hasTypedDashes = commands.length < lines.length * MOST_COMMANDS;
}

/** Whether lines of a paragraph end where its author wants, as in verse. */
export const isSetInLines = (drawn: string): boolean => /\n[\s\u200C]*[^\s\u200C]/.test(drawn);

/** The sentences of a paragraph as the page draws them, which indents it itself. */
export function drawnTexts(paragraph: readonly MarkedSentence[]): string[] {
  const isProgram = LINE_OF_PROGRAM.test(paragraph.map(({ displayText }) => displayText).join(""));
  const indent = isProgram ? INDENT : INDENT_OF_PROSE;
  const whole = paragraph.map(drawnText).join("").replace(indent, asFillers).replace(UNSEEN_BLANKS, asFillers);
  let end = 0;
  return paragraph.map(({ displayText }) => {
    const start = end;
    end += displayText.length;
    return whole.slice(start, end);
  });
}

const asFillers = ({ length }: string) => FILLER.repeat(length);

/**
 * A sentence as the page draws it: its `displayText`, unit for unit, but with the author's own marks, and with lines that end
 * where a printer would end them.
 */
export function drawnText(sentence: MarkedSentence): string {
  const { displayText } = sentence;
  // Inside a sentence a line feed is left only where a hyphen stood at the end of a screen's line.
  const bound = MAY_HAVE_BLANK_BESIDE_MARK.test(displayText)
    ? displayText.replace(BLANK_BESIDE_MARK, "\u00A0")
    : displayText;
  const text = bound.includes("-\n") ? bound.replace(/\n(?!$)/g, FILLER) : bound;
  return withAuthorsMarks(sentence, hasTypedDashes ? text.replace(TYPED_DASH, `—${FILLER}`) : text);
}
