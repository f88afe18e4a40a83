/*
 * Drives the cover handlers as the page would, but without Electron's messaging: the mocked
 * registration puts them in a map, and the two helpers call them from there with an empty event.
 * What they write lands in a temporary profile folder, where the tests look at the real files. The
 * handlers have to be registered before a helper is used, since the map is empty until then.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import { audiobookDir, voiceDir } from "../media/mediaPaths.ts";
import { registerCoverHandlers } from "./registerCoverHandlers.ts";

const profile = mkdtempSync(join(tmpdir(), "corvane-covers-"));
const covers = join(profile, "media", "covers");
vi.mock("electron", () => ({ app: { getPath: () => profile } }));
const handlers = vi.hoisted(() => new Map<string, (event: object, ...args: unknown[]) => unknown>());
vi.mock("../ipc/handleChannel.ts", () => ({
  handleChannel: (channel: string, handler: () => unknown) => handlers.set(channel, handler),
}));
registerCoverHandlers();
const saveCover = (...cover: [id: string, bytes: Uint8Array, ext: string]) =>
  handlers.get("covers:save")!({}, ...cover);
const deleteCover = (id: string) => handlers.get("covers:delete")!({}, id);
afterAll(() => rmSync(profile, { recursive: true }));

test("a book's covers are saved under its id and removed together", () => {
  // Nothing is saved yet: deleting covers that don't exist must not fail.
  deleteCover("local_1");
  expect(saveCover("local_1", new Uint8Array([1, 2]), "JPEG")).toBe("media://corvane/covers/local_1.jpeg");
  // The extension loses all but letters and digits, so "p.n/g" becomes "png". The JPEG stays
  // beside it, since saving removes no cover with another extension.
  expect(saveCover("local_1", new Uint8Array([3]), "p.n/g")).toBe("media://corvane/covers/local_1.png");
  // Only the address is encoded ("%" as "%25", the blank as "%20", "#" as "%23"); the file keeps
  // the plain id. An empty extension becomes "jpg".
  expect(saveCover("50% #2", new Uint8Array([4]), "")).toBe("media://corvane/covers/50%25%20%232.jpg");
  expect([...readFileSync(join(covers, "local_1.jpeg"))]).toEqual([1, 2]);

  deleteCover("local_1");
  expect(readdirSync(covers)).toEqual(["50% #2.jpg"]);
});

// The last id is refused for the blank at its end.
test.each(["", ".", "..", "../corvane", "a/b", "a\\b", "a\0b", ".. "])("an id like %j reaches no folder", (id) => {
  expect(() => saveCover(id, new Uint8Array([1]), "png")).toThrow("not a plain file name");
  expect(() => deleteCover(id)).toThrow("not a plain file name");
  expect(() => voiceDir(id)).toThrow("not a plain file name");
  expect(() => audiobookDir("book", id, "hash")).toThrow("not a plain file name");
  expect(existsSync(join(profile, "corvane.png"))).toBe(false);
});
