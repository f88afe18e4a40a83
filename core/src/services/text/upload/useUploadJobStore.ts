import { create } from "zustand";
import type { OcrProgress } from "#core/base/registry/platform.ts";
import { onPersonLeaves } from "#core/session/onPersonLeaves.ts";

interface UploadJobState {
  uploading: boolean;
  /** 0 to 100. */
  pct: number;
  /** Set while the pages of a scanned document are recognised. */
  ocr: OcrProgress | null;
  error: string | null;
  duplicate: string | null;
  /** False when a job is running already. */
  begin: () => boolean;
  /** Stops the reading of the running job's file. */
  cancel: () => void;
  stopping: AbortController;
  progress: (pct: number, ocr?: OcrProgress) => void;
  end: () => void;
  fail: (message: string) => void;
  failDuplicate: (message: string) => void;
  setError: (message: string | null) => void;
  resetIdle: () => void;
}

const IDLE = { uploading: false, pct: 0, ocr: null };
const NO_NOTICES = { error: null, duplicate: null };

/** The one upload that may run, and what came of the last. It outlives the dialog. */
export const useUploadJobStore = create<UploadJobState>((set, get) => ({
  ...IDLE,
  ...NO_NOTICES,
  stopping: new AbortController(),
  begin() {
    if (get().uploading) return false;
    set({ ...IDLE, ...NO_NOTICES, uploading: true, stopping: new AbortController() });
    return true;
  },
  cancel: () => get().stopping.abort(),
  progress(pct, ocr) {
    if (get().uploading) set({ pct, ocr: ocr ?? null });
  },
  end: () => set(IDLE),
  fail: (error) => set({ error }),
  failDuplicate: (duplicate) => set({ duplicate }),
  setError: (error) => set({ error }),
  resetIdle() {
    if (!get().uploading) set(NO_NOTICES);
  },
}));

onPersonLeaves({
  forget: () => useUploadJobStore.setState(NO_NOTICES),
  // The upload goes on for somebody whose session has expired, and ends by itself for anybody else.
  erase: async () => useUploadJobStore.setState(IDLE),
});
