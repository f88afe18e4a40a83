import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { CatalogVoice, CorvaneBridge, TtsBridge, VoiceInstallProgress } from "#bridge/CorvaneBridge.ts";
import { installMemoryDatabase, type MemoryDatabase } from "#core/data/sqlite/testing/memoryBridge.ts";
import { listInstalledVoices } from "../rows/voiceRows.ts";
import { useDamagedVoicesStore } from "../useDamagedVoicesStore.ts";
import { useVoiceInstallStore } from "./useVoiceInstallStore.ts";

const ANNA = { id: "anna", files: [{ size: 60 }, { size: 40 }] } as CatalogVoice;
let memory: MemoryDatabase;
beforeEach(() => {
  vi.spyOn(console, "info").mockReturnValue();
  memory = installMemoryDatabase();
});
afterEach(() => memory.close());

test("a damaged voice speaks again once it is installed anew; until then it is no more than on its way", async () => {
  const shown = () => useVoiceInstallStore.getState().progress;
  const downloads = [1, 2, 3, 4].map(() => Promise.withResolvers<never>());
  let tell: (event: VoiceInstallProgress) => void = () => {};
  const tts: Partial<TtsBridge> = {
    installVoice: () => downloads.shift()!.promise,
    onInstallProgress: (listener) => {
      tell = listener;
      return () => {
        tell = () => {};
      };
    },
  };
  (globalThis as { corvane?: Partial<CorvaneBridge> }).corvane!.tts = tts as TtsBridge;
  useDamagedVoicesStore.setState({ damaged: new Set(["anna", "emil"]) });
  const isDamaged = () => useDamagedVoicesStore.getState().damaged.has("anna");
  const [first, second, , last] = downloads;

  const failing = useVoiceInstallStore.getState().install(ANNA);
  tell({ voiceId: "berta", done: 9, total: 9 });
  expect(shown()).toEqual({ anna: { done: 0, total: 100 } });
  tell({ voiceId: "anna", done: 70, total: 100 });
  expect(shown()).toEqual({ anna: { done: 70, total: 100 } });
  first!.reject(new Error("no answer"));
  await expect(failing).rejects.toThrow("no answer");
  tell({ voiceId: "anna", done: 70, total: 100 });
  expect([shown(), isDamaged()]).toEqual([{}, true]);

  const installing = useVoiceInstallStore.getState().install(ANNA);
  void useVoiceInstallStore.getState().install({ ...ANNA, id: "berta" });
  expect(Object.keys(shown())).toEqual(["anna", "berta"]);
  second!.resolve({ id: "anna", name: "Anna", lang: "de", langName: "", quality: "low", bytes: 100 } as never);
  await installing;
  expect([Object.keys(shown()), isDamaged()]).toEqual([["berta"], false]);
  expect([...useDamagedVoicesStore.getState().damaged]).toEqual(["emil"]);
  expect((await listInstalledVoices()).map(({ voice_id }) => voice_id)).toEqual(["anna"]);

  // A voice that can't be recorded in the database doesn't count as installed.
  await memory.database.exec("DROP TABLE tts_voices");
  const unknown = useVoiceInstallStore.getState().install(ANNA);
  last!.resolve({ id: "anna" } as never);
  await expect(unknown).rejects.toThrow("tts_voices");
});
