import type { InkMark, InkMarkBody, StrokeSet } from "../backend/records/ink.ts";
import { editedFields, mergeEdits } from "../outbox/mergeEdits.ts";

/**
 * Applies what was changed here to the mark as another computer has left it. Undefined when it was deleted there,
 * unless something was written beside it here since. Without `seen`, the mark counts as it is.
 */
export function mergeInk(mark: InkMark, seen?: InkMark, theirs?: InkMark): InkMark | undefined {
  if (!seen) return mark;
  const edited: string[] = editedFields(seen, mark);
  if (!theirs) return mark.pad && edited.includes("pad") ? mark : undefined;
  // A mark's range and the text of the range only make sense together.
  if (edited.includes("exact")) edited.push("rawStart", "rawEnd");
  const merged = mergeEdits(theirs, mark, edited);
  return edited.includes("pad") ? { ...merged, pad: mergePads(mark.pad, seen.pad, theirs.pad) } : merged;
}

/**
 * What a mark is to be compared with before it is sent: `seen`, or what the account has of `sent`, where an earlier try got
 * no answer. Whatever has changed in the account since was changed by that try, or by somebody after it.
 */
export function knownVersion(
  { seen, sent }: { seen?: InkMark; sent?: InkMarkBody },
  theirs?: InkMark,
): InkMark | undefined {
  if (!sent || !theirs) return seen;
  if (!seen) return { ...theirs, ...sent };
  const there = textsOf(theirs.pad);
  const arrived = sent.pad?.strokes.filter((stroke) => there.has(JSON.stringify(stroke))) ?? [];
  return {
    ...mergeEdits<InkMark>(seen, { ...seen, ...sent }, editedFields(seen, theirs)),
    pad: { v: 1, strokes: [...(seen.pad?.strokes ?? []), ...arrived] },
  };
}

/** Whether there is more written beside the mark than in all of its earlier versions. */
export function hasNewWriting(mark: InkMark, earlier: (InkMarkBody | undefined)[]): boolean {
  const before = new Set(earlier.flatMap((version) => [...textsOf(version?.pad)]));
  return [...textsOf(mark.pad)].some((stroke) => !before.has(stroke));
}

/** All strokes written on either side, without those that were wiped out on one. */
function mergePads(own: StrokeSet | null, seen: StrokeSet | null, theirs: StrokeSet | null): StrokeSet | null {
  const [here, before, there] = [textsOf(own), textsOf(seen), textsOf(theirs)];
  const kept = [...there].filter((stroke) => here.has(stroke) || !before.has(stroke));
  const added = [...here].filter((stroke) => !before.has(stroke) && !there.has(stroke));
  const strokes = [...kept, ...added].map((stroke) => JSON.parse(stroke));
  return strokes.length > 0 ? { v: 1, strokes } : null;
}

function textsOf(pad?: StrokeSet | null): Set<string> {
  return new Set(pad?.strokes.map((stroke) => JSON.stringify(stroke)));
}
