// @vitest-environment happy-dom
import { beforeAll, expect, test, vi } from "vitest";
import { loadMessages } from "#core/base/locale/messages.ts";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import type { BookSpeaker } from "#core/speech/speaker/useBookSpeaker.ts";
import { byTestId, click, pointer, press, render } from "#design/testing/render.ts";
import { AudiobookBadge, SpeakerButton } from "./SpeakerButton.tsx";
import { SpeakerPopover } from "./SpeakerPopover.tsx";

const anna = { voice_id: "anna", name: "anna", quality: "medium" } as BookSpeaker["voices"][number];

const resting: BookSpeaker = {
  ...{ loading: false, language: "de", voices: [anna], selectedVoice: "anna", open: true },
  ...{
    ready: false,
    partial: false,
    bakedChapters: 3,
    phase: "idle",
    errored: false,
    paused: false,
    isVoiceDamaged: false,
    isDiskFull: false,
  },
  progress: { done: 1, total: 3, chapter: "", sentence: "" },
  ...{ selectVoice() {}, toggleOpen() {}, collapse() {}, generate() {}, pause() {}, cancel() {} },
  deleteAudio: async () => 0,
};

const notCounted = { done: 0, total: 0, chapter: "", sentence: "" };

beforeAll(() => loadMessages("en"));

test.each<[string, Partial<BookSpeaker>, string, string | undefined]>([
  ["no voice", { voices: [] }, "No voice installed for German yetVoice Library", undefined],
  ["not known yet", { voices: [], loading: true }, "Generate audiobookGenerate", undefined],
  ["no audio", {}, "Generate audiobookannamediumGenerate", undefined],
  ["partly there", { partial: true }, "Partly baked (3)ResumeDelete audio", undefined],
  ["there", { ready: true }, "Audiobook readyRegenerateDelete audio", "Ready"],
  [
    "just begun",
    { phase: "generating", progress: notCounted },
    "Generating…0%Preparing…Preparing…PauseCancelHide — keeps running",
    "0%",
  ],
  ["paused at once", { phase: "paused", progress: notCounted }, "PausedResumeCancel", "0%"],
  [
    "under way",
    { phase: "generating", partial: true },
    "Generating…1 / 3 · 33%Preparing…Preparing…PauseCancelHide — keeps running",
    "33%",
  ],
  [
    "under way in a chapter",
    { phase: "generating", progress: { done: 2, total: 3, chapter: "Herbst", sentence: "Es regnete." } },
    "Generating…2 / 3 · 67%HerbstEs regnete.PauseCancelHide — keeps running",
    "67%",
  ],
  ["paused", { phase: "paused" }, "Paused · 1 / 3ResumeCancel", "33%"],
  ["failed", { phase: "error", partial: true }, "Generation failedRetry", undefined],
  ["there from before, and failed to be made anew", { phase: "error", ready: true }, "Generation failedRetry", "Ready"],
  [
    "failed for want of room",
    { phase: "error", isDiskFull: true },
    "There is no room left on the disk. Free some up and try again.Retry",
    undefined,
  ],
  [
    "failed by its voice",
    { phase: "error", isVoiceDamaged: true },
    "This voice couldn’t speak. Install it again.Voice Library",
    undefined,
  ],
])("audio that is %s", (_case, state, shown, badge) => {
  const speaker = { ...resting, ...state };
  render(
    <>
      <AudiobookBadge speaker={speaker} />
      <SpeakerPopover speaker={speaker} />
    </>,
  );
  expect(byTestId("speaker-popover").textContent).toBe(shown);
  expect(document.querySelector('[data-testid="audiobook-badge"]')?.textContent).toBe(badge);
});

test("the shelf moves to where the popover can be seen, also when what it shows grows", () => {
  const scroll = vi.spyOn(Element.prototype, "scrollIntoView").mockReturnValue();
  const { rerender } = render(<SpeakerPopover speaker={{ ...resting, open: false }} />);
  expect(scroll).not.toHaveBeenCalled();
  rerender(<SpeakerPopover speaker={resting} />);
  expect(scroll.mock.contexts).toEqual([byTestId("speaker-popover")]);
  rerender(<SpeakerPopover speaker={{ ...resting, phase: "generating" }} />);
  expect(scroll).toHaveBeenCalledTimes(2);
});

test("nothing is spoken before there is a voice for it", () => {
  render(<SpeakerPopover speaker={{ ...resting, voices: [], loading: true, selectedVoice: "" }} />);
  expect(byTestId<HTMLButtonElement>("speaker-generate").disabled).toBe(true);
});

test.each<[string, Partial<BookSpeaker>, keyof BookSpeaker, unknown[]]>([
  ["speaker-voice-ben", {}, "selectVoice", ["ben"]],
  ["speaker-pause", { phase: "generating" }, "pause", []],
  ["speaker-cancel", { phase: "generating" }, "cancel", []],
  ["speaker-collapse", { phase: "generating" }, "collapse", []],
  ["speaker-resume", { phase: "paused" }, "generate", ["anna"]],
  ["speaker-cancel", { phase: "paused" }, "cancel", []],
  ["speaker-retry", { phase: "error" }, "generate", ["anna"]],
  ["speaker-regenerate", { ready: true }, "generate", ["anna"]],
  ["speaker-delete", { partial: true }, "deleteAudio", []],
])("%s of audio with %j does %s", (button, state, action, args) => {
  const done = vi.fn(async () => 0);
  const voices = [anna, { ...anna, voice_id: "ben" }];
  render(<SpeakerPopover speaker={{ ...resting, voices, ...state, [action]: done }} />);
  click(byTestId(button));
  expect(done.mock.lastCall?.slice(0, args.length)).toEqual(args);
});

test("whoever lacks a voice is led to them", () => {
  const { visited } = installMemoryPlatform();
  render(<SpeakerPopover speaker={{ ...resting, voices: [] }} />);
  click(byTestId("speaker-voices"));
  expect(visited).toEqual(["/voices"]);
});

test("the popover goes by a press elsewhere and by Escape, but its own button's press is left to that", () => {
  const collapse = vi.fn();
  const speaker = { ...resting, collapse };
  render(
    <div data-speaker-open="">
      <SpeakerButton speaker={speaker} />
      <SpeakerPopover speaker={speaker} />
    </div>,
  );
  pointer(byTestId("book-speaker"), "pointerdown", 0, 0);
  expect(collapse).not.toHaveBeenCalled();
  pointer(document.body, "pointerdown", 0, 0);
  press(document.body, "Escape");
  expect(collapse).toHaveBeenCalledTimes(2);
});

test("nothing that is clicked there opens the book", () => {
  const openBook = vi.fn();
  const generate = vi.fn();
  const toggleOpen = vi.fn();
  const speaker = { ...resting, generate, toggleOpen };
  render(
    <a href="/read/b" onClick={openBook}>
      <SpeakerButton speaker={speaker} />
      <SpeakerPopover speaker={speaker} />
    </a>,
  );
  click(byTestId("book-speaker"));
  click(byTestId("speaker-generate"));
  expect([toggleOpen.mock.calls.length, generate.mock.calls, openBook.mock.calls]).toEqual([1, [["anna"]], []]);
});
