export type Frame = string | Uint8Array<ArrayBuffer>;
export type Message = [kind: string, ...rest: unknown[]];

export interface Codec {
  /**
   * A function that sends messages in order. Those of one turn of the event loop share a frame, which makes many calls
   * at once far quicker; `atTurnsEnd` runs a function when the turn is over.
   */
  sender(transmit: (frame: Frame) => void, atTurnsEnd: (flush: () => void) => void): (message: Message) => void;
  decode(frame: string | Uint8Array): Message[];
}

/**
 * Carries values over a socket as the structured clone algorithm would copy them, byte arrays as bytes. What JSON can
 * show travels as JSON text; anything else as a binary frame: length of the text, text, bytes.
 *
 * The source text of this function also runs in the page, so it uses nothing from outside itself.
 */
export function createCodec(): Codec {
  const MAX_PLAIN_DEPTH = 100;
  const encoder = new TextEncoder();
  const decoder = new TextDecoder();
  const views = {
    Uint8Array,
    Int8Array,
    Uint8ClampedArray,
    Uint16Array,
    Int16Array,
    Uint32Array,
    Int32Array,
    Float32Array,
    Float64Array,
    BigInt64Array,
    BigUint64Array,
    DataView,
  };

  const errors = { Error, EvalError, RangeError, ReferenceError, SyntaxError, TypeError, URIError };

  function isPlain(value: unknown, depth: number): boolean {
    if (typeof value === "string" || typeof value === "boolean" || value === null) return true;
    if (typeof value === "number") return Number.isFinite(value) && !Object.is(value, -0);
    // The limit of depth also ends the walk through a record that contains itself.
    if (typeof value !== "object" || depth > MAX_PLAIN_DEPTH) return false;
    if (Array.isArray(value)) {
      for (let index = 0; index < value.length; index++) if (!isPlain(value[index], depth + 1)) return false;
      return true;
    }
    const prototype = Object.getPrototypeOf(value);
    if (prototype !== Object.prototype && prototype !== null) return false;
    for (const key in value) if (!isPlain((value as Record<string, unknown>)[key], depth + 1)) return false;
    return true;
  }

  /**
   * Turns a value into JSON. Records, lists and everything that JSON lacks become `[tag, …]`; a second reference to a
   * value becomes `["ref", number]`.
   */
  function pack(root: unknown, attachments: Uint8Array[]): unknown {
    const seen = new Map<object, number>();
    const walk = (value: unknown): unknown => {
      if (typeof value === "string" || typeof value === "boolean" || value === null) return value;
      if (typeof value === "number") {
        return Number.isFinite(value) && !Object.is(value, -0)
          ? value
          : ["number", Object.is(value, -0) ? "-0" : `${value}`];
      }
      if (value === undefined) return ["undefined"];
      if (typeof value === "bigint") return ["bigint", `${value}`];
      if (typeof value !== "object") throw new TypeError("An object could not be cloned.");
      const known = seen.get(value);
      if (known !== undefined) return ["ref", known];
      seen.set(value, seen.size);
      if (Array.isArray(value)) return ["list", Array.from(value, walk)];
      if (value instanceof Date) return ["date", value.getTime()];
      if (value instanceof RegExp) return ["regexp", value.source, value.flags];
      if (value instanceof Map) return ["map", Array.from(value, ([key, entry]) => [walk(key), walk(entry)])];
      if (value instanceof Set) return ["set", Array.from(value, walk)];
      if (value instanceof Error) return ["error", value.name, value.message, value.stack ?? ""];
      if (value instanceof ArrayBuffer) return ["buffer", attachments.push(new Uint8Array(value)) - 1];
      if (ArrayBuffer.isView(value)) {
        const bytes = new Uint8Array(value.buffer, value.byteOffset, value.byteLength);
        const name = Object.entries(views).find(([, view]) => value instanceof view)?.[0] ?? "Uint8Array";
        return [name, attachments.push(bytes) - 1];
      }
      if (value instanceof Promise || value instanceof WeakMap || value instanceof WeakSet) {
        throw new TypeError("An object could not be cloned.");
      }
      return ["record", Object.entries(value).map(([key, entry]) => [key, walk(entry)])];
    };
    return walk(root);
  }

  function unpack(root: unknown, attachments: Uint8Array<ArrayBuffer>[]): unknown {
    const seen: unknown[] = [];
    const keep = <T>(value: T): T => {
      seen.push(value);
      return value;
    };
    const walk = (node: unknown): unknown => {
      if (!Array.isArray(node)) return node;
      const [tag, value, more, stack] = node;
      switch (tag) {
        case "undefined":
          return undefined;
        case "number":
          return Number(value);
        case "bigint":
          return BigInt(value);
        case "ref":
          return seen[value];
        case "date":
          return keep(new Date(value));
        case "regexp":
          return keep(new RegExp(value, more));
        case "error":
          return keep(Object.assign(new (errors[value as "Error"] ?? Error)(more), { stack }));
        case "buffer":
          return keep(attachments[value]!.buffer);
        case "list": {
          const list: unknown[] = keep([]);
          for (const entry of value) list.push(walk(entry));
          return list;
        }
        case "map": {
          const map = keep(new Map());
          for (const [key, entry] of value) map.set(walk(key), walk(entry));
          return map;
        }
        case "set": {
          const set = keep(new Set());
          for (const entry of value) set.add(walk(entry));
          return set;
        }
        case "record": {
          const record = keep({});
          for (const [key, entry] of value) {
            Object.defineProperty(record, key, {
              value: walk(entry),
              enumerable: true,
              configurable: true,
              writable: true,
            });
          }
          return record;
        }
        default:
          return keep(new views[tag as "Uint8Array"](attachments[value]!.buffer));
      }
    };
    return walk(root);
  }

  function encodeBinary(message: Message): Uint8Array<ArrayBuffer> {
    const attachments: Uint8Array[] = [];
    const packed = pack(message, attachments);
    const text = encoder.encode(JSON.stringify([packed, attachments.map((bytes) => bytes.byteLength)]));
    const frame = new Uint8Array(attachments.reduce((sum, bytes) => sum + bytes.byteLength, 4 + text.byteLength));
    new DataView(frame.buffer).setUint32(0, text.byteLength);
    frame.set(text, 4);
    let offset = 4 + text.byteLength;
    for (const bytes of attachments) {
      frame.set(bytes, offset);
      offset += bytes.byteLength;
    }
    return frame;
  }

  return {
    sender(transmit, atTurnsEnd) {
      let texts: string[] = [];
      const flush = () => {
        if (texts.length > 0) transmit(`[${texts.join()}]`);
        texts = [];
      };
      return (message) => {
        if (isPlain(message, 0)) {
          if (texts.push(JSON.stringify(message)) === 1) atTurnsEnd(flush);
          return;
        }
        const frame = encodeBinary(message);
        flush();
        transmit(frame);
      };
    },
    decode(frame) {
      if (typeof frame === "string") return JSON.parse(frame);
      let offset = 4 + new DataView(frame.buffer, frame.byteOffset).getUint32(0);
      const [packed, lengths] = JSON.parse(decoder.decode(frame.subarray(4, offset)));
      const attachments = (lengths as number[]).map((length) => {
        offset += length;
        // The bytes are copied, so that they have a buffer of their own, as after a structured clone.
        return new Uint8Array(frame.subarray(offset - length, offset));
      });
      return [unpack(packed, attachments) as Message];
    },
  };
}
