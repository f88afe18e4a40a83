import { join } from "node:path";
import { app } from "electron";
import { plainName } from "../files/plainName.ts";

/** The folder of everything that is played or shown from this computer: voices, audiobooks, covers. */
export function mediaRoot(): string {
  return join(app.getPath("userData"), "media");
}

export function voiceDir(voiceId: string): string {
  return join(mediaRoot(), "tts-voices", plainName(voiceId));
}

/** The folder in which a voice's files are collected until all of them are there. */
export function voiceDownloadDir(voiceId: string): string {
  return join(mediaRoot(), "tts-downloads", plainName(voiceId));
}

export function audiobookDir(bookId: string, voiceId: string, contentHash: string): string {
  return join(bookAudioDir(bookId), plainName(voiceId), plainName(contentHash));
}

/** The folder with all audiobooks of a book. */
export function bookAudioDir(bookId: string): string {
  return join(mediaRoot(), "audiobooks", plainName(bookId));
}
