// @vitest-environment happy-dom
import { act } from "react";
import { beforeAll, expect, test } from "vitest";
import { loadMessages } from "#core/base/locale/messages.ts";
import { createLogger, setLogger } from "#core/base/logging/clientLogger.ts";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import { useReaderDialogs } from "#core/reader/useReaderDialogs.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { byTestId, click, render } from "#design/testing/render.ts";
import { ErrorToast } from "./ErrorToast.tsx";

beforeAll(async () => {
  setLogger(
    createLogger(
      () => {},
      () => {},
    ),
  );
  await loadMessages("en");
});

test("the toast of a page that could not be loaded asks for it again and goes", () => {
  const asked: number[] = [];
  useReaderStore.setState({ goToPage: async (page) => void asked.push(page) });
  useReaderStore.getState().reportPageLoadFailed("[test]", new Error("no page"), 7);
  render(<ErrorToast />);
  const texts = [...byTestId("toast").querySelectorAll("p, button")].map(({ textContent }) => textContent);
  expect(texts).toEqual(["Couldn't load this page.", "Retry", ""]);
  click(byTestId("toast-action"));
  expect([asked, byTestId("error-toast").textContent]).toEqual([[7], ""]);
});

test("a toast says what stands behind its message, and goes when it is closed", () => {
  useReaderStore.getState().setToastMessage("No answer.\nmodel not found\n(404)", "error");
  render(<ErrorToast />);
  const texts = Array.from(byTestId("toast").querySelectorAll("p"), ({ textContent }) => textContent);
  expect(texts).toEqual(["No answer.", "model not found\n(404)"]);
  // Only a failure interrupts who is being read to.
  expect(byTestId("toast").role).toBe("alert");
  act(() => useReaderStore.getState().setToastMessage("Saved.", "plain"));
  expect(byTestId("toast").role).toBe("status");
  click(byTestId("toast-dismiss"));
  expect(byTestId("error-toast").textContent).toBe("");
});

test("what goes wrong at the second try is told, too", () => {
  useReaderStore.setState({ goToPage: async () => useReaderStore.getState().setToastMessage("Again.") });
  useReaderStore.getState().reportPageLoadFailed("[test]", new Error("no page"), 7);
  render(<ErrorToast />);
  click(byTestId("toast-action"));
  expect(byTestId("error-toast").textContent).toContain("Again.");
});

test("whoever lacks a model is led to the settings, but not out of a book", () => {
  const platform = installMemoryPlatform();
  render(<ErrorToast />);
  const setUp = (requestRepagination: (() => void) | null) => {
    useReaderStore.setState({ requestRepagination } as never);
    act(() => useReaderStore.getState().setToastMessage("No model.", "error", "setup-ai"));
    click(byTestId("toast-action"));
    return [platform.visited.length, useReaderDialogs.getState().inputs.aiSettings];
  };
  expect(setUp(() => {})).toEqual([0, true]);
  useReaderDialogs.getState().closeAll();
  expect(setUp(null)).toEqual([1, undefined]);
});
