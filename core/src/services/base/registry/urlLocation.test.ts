import { expect, test } from "vitest";
import { setUrlLocationHook, useUrlPage } from "./urlLocation.ts";

test.each([
  ["page=3&pageSize=24", 3, 24],
  ["", 1, 12],
  ["page=0&pageSize=0", 1, 12],
  ["page=-2&pageSize=-2", 1, 1],
  ["page=two&pageSize=Infinity", 1, 12],
])('"%s" shows page %d of %d books each', (search, page, pageSize) => {
  setUrlLocationHook(() => ({ pathname: "/", params: new URLSearchParams(search), replace() {} }));
  expect(useUrlPage(12)).toMatchObject({ page, pageSize });
});
