import { refuseChannels } from "../ipc/refuseChannels.ts";

export function registerTtsHandlers(): void {
  refuseChannels("tts: reading aloud", [
    "tts:listCatalog",
    "tts:installVoice",
    "tts:removeVoice",
    "tts:previewVoice",
    "tts:prebake",
    "tts:cancelPrebake",
    "tts:deleteAudiobook",
  ]);
}
