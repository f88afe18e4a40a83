import { expect, test } from "vitest";
import { setUrlLocationHook, useUrlPage, useUrlParam } from "./urlLocation.ts";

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

test("a filter and a page are kept in the address; another filter begins the list anew", () => {
  let address = "/?lang=de&page=3";
  setUrlLocationHook(() => ({
    pathname: "/",
    params: new URLSearchParams(address.slice("/".length)),
    replace(url) {
      address = url;
    },
  }));
  const after = (change: () => void) => {
    change();
    return address;
  };
  expect(after(() => useUrlParam("lang", "all").set("fr"))).toBe("/?lang=fr");
  expect(after(() => useUrlPage(12).go(2))).toBe("/?lang=fr&page=2");
  expect(after(() => useUrlPage(12).reset())).toBe("/?lang=fr");
  expect(after(() => useUrlParam("lang", "all").set("all"))).toBe("/");
});
