// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { useAudiobookPlaybackStore } from "#core/speech/playback/useAudiobookPlaybackStore.ts";
import type { ChapterRow } from "#core/speech/rows/audiobookRows.ts";
import { render } from "#design/testing/render.ts";
import { useBookPosition } from "./useBookPosition.ts";

const chapters = [
  { chapterId: "ch-0", rawStart: 0 },
  { chapterId: "ch-1", rawStart: 50 },
];
const rows = [{ chapter_id: "ch-0", duration_ms: 8000 }] as ChapterRow[];

let seek = (_fraction: number) => {};
function Player() {
  seek = useBookPosition(chapters, rows, 0).seekBook;
  return null;
}

test("a chapter that isn't recorded yet is heard from its beginning, since nobody knows its length", () => {
  const goChapter = vi.fn();
  useAudiobookPlaybackStore.setState({ goChapter });
  render(<Player />);
  for (const fraction of [0.25, 0.75]) seek(fraction);
  expect(goChapter.mock.calls).toEqual([
    ["ch-0", false, 4],
    ["ch-1", false, 0],
  ]);
});
