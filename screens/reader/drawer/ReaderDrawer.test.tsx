// @vitest-environment happy-dom
import { beforeAll, expect, test, vi } from "vitest";
import { loadMessages } from "#core/base/locale/messages.ts";
import type { Note } from "#core/data/backend/records/notes.ts";
import { byTestId, click, render } from "#design/testing/render.ts";
import { type DrawerContent, ReaderDrawer } from "./ReaderDrawer.tsx";

beforeAll(() => loadMessages("en"));

const entry = { id: "w1", word: "Boot", baseForm: null, meaning: "boat" };
const vocab = (entries: object[]) =>
  ({
    kind: "vocab",
    loading: false,
    entries,
    source: () => null,
    onOpen() {},
    onDelete() {},
  }) as unknown as DrawerContent;

test("a drawer with a head of its own closes by it, and takes marked words along when there are any", async () => {
  const onDismiss = vi.fn();
  const drawer = render(<ReaderDrawer title="Words" count={1} content={{ ...vocab([entry]), onDismiss }} />);
  const buttons = () =>
    [...byTestId("drawer-header").querySelectorAll("button")].map((button) => button.getAttribute("aria-label"));
  expect(buttons()).toEqual(["Export CSV", "Close"]);
  const saved = vi.spyOn(URL, "createObjectURL");
  click(byTestId("vocab-export-btn"));
  await expect.poll(() => saved.mock.calls).toHaveLength(1);
  expect(await (saved.mock.calls[0]![0] as Blob).text()).toContain("Boot");
  click(byTestId("drawer-header-close"));
  expect(onDismiss).toHaveBeenCalledOnce();
  drawer.rerender(<ReaderDrawer title="Words" content={{ ...vocab([]), onDismiss }} />);
  expect(buttons()).toEqual(["Close"]);
});

test("plain rows stand in their order, or else what is said of none", () => {
  const rows = [
    { id: "a", title: "Eins", subtitle: "first" },
    { id: "b", title: "Zwei" },
  ];
  const drawer = render(<ReaderDrawer chrome={false} content={{ kind: "rows", rows }} />);
  expect([...byTestId("drawer").querySelectorAll("li")].map((row) => row.textContent)).toEqual(["Einsfirst", "Zwei"]);
  drawer.rerender(<ReaderDrawer chrome={false} emptyTitle="Nothing" content={{ kind: "rows", rows: [] }} />);
  expect(byTestId("drawer").textContent).toBe("Nothing");
});

test("notes as cards lead to their places, where there is somebody to make the links", () => {
  const note = {
    id: "n1",
    bookId: "b",
    page: 3,
    highlightedText: "im Regen",
    title: "",
    note: "eins",
    color: "yellow",
  };
  const content: DrawerContent = {
    kind: "notes",
    layout: "cards",
    notes: [{ ...note, startOffset: 40 } as Note],
    onSaveNote: async () => true,
    onDeleteNote() {},
    onGoToPage() {},
  };
  const drawer = render(<ReaderDrawer chrome={false} content={content} />);
  expect(byTestId("drawer").textContent).toBe("");
  drawer.rerender(
    <ReaderDrawer chrome={false} content={{ ...content, renderLink: (link) => <a key={link.href} {...link} /> }} />,
  );
  expect(byTestId("note-card").getAttribute("href")).toBe("/read/b?page=3&at=40");
  expect(byTestId("drawer").dataset.layout).toBe("cards");
});
