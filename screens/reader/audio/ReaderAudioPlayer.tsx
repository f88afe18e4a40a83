import { useEffect } from "react";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { AudioDock } from "./AudioDock.tsx";
import "./audio.css";
import { useListeningStore } from "./useListeningStore.ts";
import { useReaderAudio } from "./useReaderAudio.ts";

/** The open book's audio, which is in step with its pages also while the player is closed. */
export function ReaderAudioPlayer() {
  const bookId = useReaderStore(({ book }) => book?.id ?? "");
  const audio = useReaderAudio(bookId);
  const { listening, open, stop } = useListeningStore();
  // Opens the player when the voice was started from the page, or by the keys of the system.
  useEffect(() => {
    if (audio.isPlaying) open();
  }, [audio.isPlaying, open]);
  useEffect(() => stop, [stop]);
  return listening && <AudioDock bookId={bookId} audio={audio} onClose={stop} />;
}
