import { afterEach, expect, test, vi } from "vitest";
import { isLocalOnlyId, newLocalId, newTempId, newUuid } from "./ids.ts";

const UUID_V4 = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/;

afterEach(() => vi.unstubAllGlobals());

test("a UUID is of version 4, also without the platform's generator", () => {
  expect(newUuid()).toMatch(UUID_V4);
  const getRandomValues = crypto.getRandomValues.bind(crypto);
  vi.stubGlobal("crypto", { getRandomValues });
  for (let i = 0; i < 20; i++) expect(newUuid()).toMatch(UUID_V4);
});

test.each([
  [newLocalId(), true],
  [newTempId(), false],
  ["localXbook", false],
  ["42", false],
  [undefined, false],
  [null, false],
])("%s is local only: %s", (id, expected) => {
  expect(isLocalOnlyId(id)).toBe(expected);
});
