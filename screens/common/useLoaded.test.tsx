// @vitest-environment happy-dom
import { act } from "react";
import { expect, test, vi } from "vitest";
import { createLogger, setLogger } from "#core/base/logging/clientLogger.ts";
import { render } from "#design/testing/render.ts";
import { type Loaded, useLoaded } from "./useLoaded.ts";

const asked: PromiseWithResolvers<string>[] = [];
const load = vi.fn((_question: string) => {
  asked.push(Promise.withResolvers());
  return asked.at(-1)!.promise;
});
let loaded: Loaded<string>;
function Asking({ question }: { question: string }) {
  loaded = useLoaded("[test] question", load, question);
  return null;
}

test("only the newest question is answered, or fails, and it can be asked again", async () => {
  const report = vi.fn();
  setLogger(createLogger(vi.fn(), report));
  const { rerender } = render(<Asking question="a" />);
  for (const question of ["b", "c"]) rerender(<Asking question={question} />);
  await act(async () => asked[0]!.resolve("A"));
  await act(async () => asked[1]!.reject(new Error("offline")));
  expect(loaded).toMatchObject({ answer: undefined, loading: true, hasFailed: false });
  await act(async () => asked[2]!.resolve("C"));
  expect(loaded).toMatchObject({ answer: "C", loading: false, hasFailed: false });

  act(() => loaded.retry());
  expect(loaded).toMatchObject({ answer: "C", loading: true });
  await act(async () => asked[3]!.reject(new Error("offline")));
  expect(loaded).toMatchObject({ answer: "C", loading: false, hasFailed: true });
  expect(load.mock.calls).toEqual([["a"], ["b"], ["c"], ["c"]]);
  expect(report.mock.calls.map(([, [line]]) => line)).toEqual(Array(2).fill("[test] question failed"));
  act(() => loaded.retry());
  expect(loaded.hasFailed).toBe(false);
});
