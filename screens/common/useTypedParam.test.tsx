// @vitest-environment happy-dom
import { act } from "react";
import { MemoryRouter, useNavigate } from "react-router";
import { expect, test } from "vitest";
import { setUrlLocationHook } from "#core/base/registry/urlLocation.ts";
import { render, settle, type } from "#design/testing/render.ts";
import { useRouterUrlLocation } from "#src/adapters/useRouterUrlLocation.ts";
import { useTypedParam } from "./useTypedParam.ts";

let navigate: ReturnType<typeof useNavigate>;
let committed: string;
function Field() {
  navigate = useNavigate();
  const { value, set, ...param } = useTypedParam("q");
  committed = param.committed;
  return <input value={value} onChange={(event) => set(event.target.value)} />;
}

test("a search that is taken out of the address leaves its field, too, and comes back with it", async () => {
  setUrlLocationHook(useRouterUrlLocation);
  render(
    <MemoryRouter initialEntries={["/?q=wald"]}>
      <Field />
    </MemoryRouter>,
  );
  const typed = () => document.querySelector("input")!.value;
  expect(typed()).toBe("wald");
  act(() => void navigate("/"));
  await settle();
  expect(typed()).toBe("");
  type(document.querySelector("input")!, "see");
  await settle();
  for (const search of ["", "?q=see"]) {
    act(() => void navigate(`/${search}`));
    await settle();
  }
  expect(typed()).toBe("see");
  // When somebody types fast, the address takes up only the last text.
  act(() => {
    for (const text of ["m", "mo", "moor"]) type(document.querySelector("input")!, text);
  });
  await settle();
  act(() => void navigate("/?q=mo"));
  await settle();
  expect(typed()).toBe("mo");
  // A letter that is taken back at once isn't looked for.
  act(() => {
    for (const text of ["moo", "mo"]) type(document.querySelector("input")!, text);
  });
  await settle();
  expect([typed(), committed]).toEqual(["mo", "mo"]);
});
