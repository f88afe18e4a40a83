import { afterEach, expect, test, vi } from "vitest";
import { inObjectStore } from "./inObjectStore.ts";
import { installMemoryObjectStore } from "./testing/memoryObjectStore.ts";

afterEach(() => void vi.unstubAllGlobals());

test("a write that finds no room at its end has failed, whatever its request said, and the database is closed", async () => {
  const place = { database: "d", store: "s" };
  const memory = installMemoryObjectStore();
  const put = (value: string, then = () => {}) =>
    inObjectStore(place, "readwrite", (store) => {
      const request = store.put(value, "key");
      queueMicrotask(then);
      return request;
    });
  expect(await put("a")).toBe("key");
  expect(await inObjectStore(place, "readonly", (store) => store.get("key"))).toBe("a");
  await expect(put("b", () => memory.fail("disk full"))).rejects.toThrow("transaction failed");
  expect(memory.isOpen()).toBe(false);
});
