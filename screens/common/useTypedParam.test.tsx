// @vitest-environment happy-dom
import { act } from "react";
import { MemoryRouter, useNavigate } from "react-router";
import { expect, test } from "vitest";
import { setUrlLocationHook } from "#core/base/registry/urlLocation.ts";
import { render, settle } from "#design/testing/render.ts";
import { useRouterUrlLocation } from "#src/adapters/useRouterUrlLocation.ts";
import { useTypedParam } from "./useTypedParam.ts";

let navigate: ReturnType<typeof useNavigate>;
function Field() {
  navigate = useNavigate();
  return <input readOnly value={useTypedParam("q").value} />;
}

test("a search that is taken out of the address leaves its field, too", async () => {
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
});
