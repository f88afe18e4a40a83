/** What the speech engine finds in a voice's folder. */
export interface VoiceFiles {
  model: Buffer;
  tokens: string;
}

const SYMBOLS = [
  ..."_^$ !'(),-.:;?\"abcdefghijklmnopqrstuvwxyzæçðøħŋœɐɑɒɓɔɕɖɗɘəɚɛɜɞɟɠɡɢɣɤɥɦɧɨɪɫɬɭɮɯɰɱɲɳɴɵɶɸɹɺɻɽɾʀʁʂʃʄʈʉʊʋʌʍʎʏʐʑʒʔʕʘʙʛʜʝʟʡʢʲˈˌːˑ˞βθχᵻⱱ̩̪̯̺̻̃̊ˤⁿ0123456789",
];
const SOUNDLESS_LETTERS = "ʲːˤⁿ";
const SAMPLE_RATE = 22050;
const SOUND_MS = 60;

/**
 * A voice that the real engine loads and speaks with: each sound of the language is a beep of 60 ms, each blank and mark
 * a silence, so that what a text takes is known. `espeak` is the language that it reads texts in.
 */
export function testVoice(espeak = "en-us"): VoiceFiles {
  const isVoiced = SYMBOLS.map((symbol) => /\p{L}/u.test(symbol) && !SOUNDLESS_LETTERS.includes(symbol));
  const frequencies = SYMBOLS.map((_, index) => 180 + 7 * index);
  const loudness = isVoiced.map((voiced) => (voiced ? 0.5 : 0));
  const length = Math.round((SAMPLE_RATE * SOUND_MS) / 1000);
  const ramp = Array.from({ length }, (_, index) => (2 * Math.PI * index) / SAMPLE_RATE);
  const graph = message(
    7,
    bytes(2, "graph"),
    // The marks that pad a text, begin and end it are not spoken.
    node("Greater", ["input", "two"], "isSpoken"),
    node("Reshape", ["isSpoken", "flat"], "isSpokenFlat"),
    node("Reshape", ["input", "flat"], "ids"),
    node("Compress", ["ids", "isSpokenFlat"], "sounds", message(5, bytes(1, "axis"), integer(3, 0), integer(20, 2))),
    node("Gather", ["frequencies", "sounds"], "soundFrequencies"),
    node("Gather", ["loudness", "sounds"], "soundLoudness"),
    node("Reshape", ["soundFrequencies", "column"], "frequencyColumn"),
    node("Reshape", ["soundLoudness", "column"], "loudnessColumn"),
    node("Mul", ["frequencyColumn", "ramp"], "angles"),
    node("Sin", ["angles"], "waves"),
    node("Mul", ["waves", "loudnessColumn"], "beeps"),
    node("Reshape", ["beeps", "wave"], "output"),
    integers("two", [2], []),
    integers("flat", [-1]),
    integers("column", [-1, 1]),
    integers("wave", [1, 1, 1, -1]),
    floats("frequencies", frequencies),
    floats("loudness", loudness),
    floats("ramp", ramp),
    port(11, "input", INT64, [1, "t"]),
    port(11, "input_lengths", INT64, [1]),
    port(11, "scales", FLOAT, [3]),
    port(12, "output", FLOAT, [1, 1, 1, "n"]),
  );
  const facts = {
    model_type: "vits",
    comment: "piper",
    language: "English",
    voice: espeak,
    has_espeak: 1,
    n_speakers: 1,
    sample_rate: SAMPLE_RATE,
  };
  return {
    model: Buffer.concat([
      integer(1, 8),
      bytes(2, "test"),
      graph,
      message(8, bytes(1, ""), integer(2, 13)),
      ...Object.entries(facts).map(([name, value]) => message(14, bytes(1, name), bytes(2, `${value}`))),
    ]),
    tokens: SYMBOLS.map((symbol, index) => `${symbol} ${index}\n`).join(""),
  };
}

// The model's file format is made of numbered fields, each a number, a run of bytes, or a message of further fields.

const FLOAT = 1;
const INT64 = 7;

function integer(field: number, value: number): Buffer {
  return Buffer.concat([varint(field << 3), varint(value)]);
}

function bytes(field: number, value: string | Buffer): Buffer {
  const content = Buffer.from(value as string);
  return Buffer.concat([varint((field << 3) | 2), varint(content.length), content]);
}

function message(field: number, ...fields: Buffer[]): Buffer {
  return bytes(field, Buffer.concat(fields));
}

function varint(value: number): Buffer {
  const groups: number[] = [];
  let rest = BigInt.asUintN(64, BigInt(value));
  for (; rest > 127n; rest >>= 7n) groups.push(Number(rest & 127n) | 128);
  return Buffer.from([...groups, Number(rest)]);
}

function node(operation: string, inputs: string[], output: string, ...attributes: Buffer[]): Buffer {
  return message(1, ...inputs.map((input) => bytes(1, input)), bytes(2, output), bytes(4, operation), ...attributes);
}

function integers(name: string, values: number[], dimensions = [values.length]): Buffer {
  return tensor(name, INT64, BigInt64Array.from(values, BigInt), dimensions);
}

function floats(name: string, values: number[]): Buffer {
  return tensor(name, FLOAT, Float32Array.from(values), [values.length]);
}

function tensor(name: string, type: number, { buffer }: ArrayBufferView, dimensions: number[]): Buffer {
  const sizes = dimensions.map((size) => integer(1, size));
  return message(5, ...sizes, integer(2, type), bytes(8, name), bytes(9, Buffer.from(buffer as ArrayBuffer)));
}

/** An input or output; a size that is open has a name. */
function port(field: number, name: string, type: number, dimensions: (number | string)[]): Buffer {
  const sizes = dimensions.map((size) => message(1, typeof size === "string" ? bytes(2, size) : integer(1, size)));
  return message(field, bytes(1, name), message(2, message(1, integer(1, type), message(2, ...sizes))));
}
