// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { render } from "#design/testing/render.ts";
import { useDockAutoplay } from "./useDockAutoplay.ts";
import type { ReaderAudio } from "./useReaderAudio.ts";

const toggle = vi.fn();

function Dock({ notice, ...audio }: { notice?: string; hasAudio: boolean; isPlaying?: boolean }) {
  useDockAutoplay({ isPlaying: false, toggle, ...audio } as Partial<ReaderAudio> as ReaderAudio, {
    text: "",
    testId: notice,
  });
  return null;
}

test("audio that was waited for begins by itself, once; any other waits to be started", () => {
  vi.spyOn(console, "info").mockReturnValue();
  const { rerender } = render(<Dock hasAudio />);
  expect(toggle).not.toHaveBeenCalled();
  rerender(<Dock hasAudio={false} notice="reader-generating" />);
  rerender(<Dock hasAudio notice="reader-audio-error" />);
  rerender(<Dock hasAudio isPlaying />);
  expect(toggle).not.toHaveBeenCalled();
  rerender(<Dock hasAudio />);
  expect(toggle).toHaveBeenCalledOnce();
  rerender(<Dock hasAudio isPlaying />);
  // The reader stops the voice, which doesn't start by itself again.
  rerender(<Dock hasAudio />);
  expect(toggle).toHaveBeenCalledOnce();
});
