// @vitest-environment happy-dom
import { act } from "react";
import { expect, test, vi } from "vitest";
import { setApiOrigin } from "#core/base/registry/apiOrigin.ts";
import { platform, setPlatform } from "#core/base/registry/platform.ts";
import type { Note } from "#core/data/backend/records/notes.ts";
import { openPage } from "#core/reader/testing/openPage.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { byTestId, click, observeSizes, press, settle } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { NoteShareButton } from "./NoteShareButton.tsx";
import { renderShareCardPng } from "./renderShareCardPng.ts";

// A document without a layout has no picture.
vi.mock("./renderShareCardPng.ts", () => ({ SHARE_CARD_WIDTH: 900, renderShareCardPng: vi.fn() }));

const note = {
  id: "12345678-90",
  page: 4,
  highlightedText: "im Wald",
  note: "woods",
  title: "",
  color: "yellow",
  createdAt: "2026-01-02T10:00:00.000Z",
} as Note;

test("a card that is wider than the window is shown smaller", async () => {
  observeSizes();
  const width = vi.spyOn(HTMLElement.prototype, "clientWidth", "get");
  openPage("Im Wald.");
  await showScreen(<NoteShareButton note={note} />);
  const zoomAt = async (frameWidth: number) => {
    width.mockReturnValue(frameWidth);
    click(byTestId("note-share-btn"));
    await settle();
    const zoom = (byTestId("share-card-preview").firstElementChild as HTMLElement).style.getPropertyValue("zoom");
    press(document.body, "Escape");
    return zoom;
  };
  expect([await zoomAt(450), await zoomAt(1200)]).toEqual(["0.5", "1"]);
  width.mockRestore();
  vi.unstubAllGlobals();
});

test("a note's card is shared in the form that is shown; what can't be drawn or copied is told, and tried again", async () => {
  openPage("Im Wald.");
  setApiOrigin("https://api.test");
  useReaderStore.setState(({ book }) => ({ book: { ...book!, coverUrl: "/covers/1.jpg" } }));
  const shareImage = vi.fn(async () => {});
  setPlatform({ ...platform, shareImage });
  await showScreen(<NoteShareButton note={note} />);
  click(byTestId("note-share-btn"));
  const shownForm = () =>
    [...document.querySelectorAll<HTMLElement>("[data-testid=share-card-dot]")].findIndex(
      ({ dataset }) => dataset.current !== undefined,
    );
  const forms = ["share-card-left", "share-card-left", "share-card-right"].map((way) => {
    click(document.querySelector<HTMLElement>(`[data-instance="${way}"]`)!);
    return shownForm();
  });
  expect(forms).toEqual([1, 0, 1]);
  expect(byTestId("share-card").querySelector(".share-card-title")?.textContent).toBe("Im Wald");

  const drawing = Promise.withResolvers<Blob | null>();
  vi.mocked(renderShareCardPng).mockReturnValueOnce(drawing.promise);
  click(byTestId("share-card-save-btn"));
  expect(byTestId<HTMLButtonElement>("share-card-copy-btn").disabled).toBe(true);
  await act(async () => drawing.resolve(null));
  expect(document.querySelector("[role=alert]")?.textContent).not.toBe("");
  const picture = "picture".repeat(9999);
  vi.mocked(renderShareCardPng).mockResolvedValue(new Blob([picture]));
  click(byTestId("share-card-save-btn"));
  expect(document.querySelector("[role=alert]")).toBeNull();
  await settle();
  expect(document.querySelector("[role=alert]")).toBeNull();
  expect(shareImage.mock.calls).toEqual([[btoa(picture), "corvane-note-12345678.png"]]);
  const hasCover: boolean[][] = [];
  for (const _form of [0, 1]) {
    click(document.querySelector<HTMLElement>('[data-instance="share-card-right"]')!);
    click(byTestId("share-card-save-btn"));
    await settle();
    const [drawn] = vi.mocked(renderShareCardPng).mock.lastCall!;
    hasCover.push([byTestId("share-card-preview"), drawn].map((card) => card.querySelector("img") !== null));
  }
  expect(hasCover).toEqual([
    [true, true],
    [false, false],
  ]);

  const copied: Blob[] = [];
  const write = vi.fn(async ([item]: { png: Promise<Blob> }[]) => void copied.push(await item!.png));
  vi.stubGlobal(
    "ClipboardItem",
    class {
      readonly png: Promise<Blob>;
      constructor(pictures: Record<string, Promise<Blob>>) {
        this.png = pictures["image/png"]!;
      }
    },
  );
  Object.defineProperty(navigator, "clipboard", { configurable: true, value: { write } });
  write.mockRejectedValueOnce(new Error("not allowed"));
  vi.mocked(renderShareCardPng).mockResolvedValueOnce(new Blob()).mockResolvedValueOnce(null);
  for (const alert of ["not allowed", "render failed", undefined]) {
    click(byTestId("share-card-copy-btn"));
    await settle();
    expect(document.querySelector("[role=alert]")?.textContent).toBe(alert);
  }
  expect(copied.map(({ size }) => size)).toEqual([picture.length]);
  press(document.body, "Escape");
  expect(document.querySelector("[data-testid=share-card-modal]")).toBeNull();
  vi.unstubAllGlobals();
});
