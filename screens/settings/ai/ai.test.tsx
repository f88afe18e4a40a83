// @vitest-environment happy-dom
import { act } from "react";
import { MemoryRouter } from "react-router";
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { loadMessages, tWithMessages } from "#core/base/locale/messages.ts";
import { useT } from "#core/base/locale/translate.ts";
import { createLogger, setLogger } from "#core/base/logging/clientLogger.ts";
import { installSecureDisk } from "#core/base/registry/testing/secureDisk.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import type { CapabilityTestRun } from "#core/study/llm/capability/useCapabilityTest.ts";
import { getTranslationConfig, saveTranslationConfig } from "#core/study/llm/config/translationConfig.ts";
import { llmError, llmHttpError } from "#core/study/llm/failures/llmErrors.ts";
import { DEFAULT_TRANSLATION_CONFIG, type TranslationConfig } from "#core/study/llm/types.ts";
import { listenForEscape } from "#design/interaction/escapeKey.ts";
import { CapabilityTest } from "#design/onboarding/CapabilityTest.tsx";
import { byTestId, click, render, settle, setWindowWidth, type } from "#design/testing/render.ts";
import { changeMainProvider, connectCloudProvider, modelOf, providersOffered } from "./aiConfig.ts";
import { capabilityTestProps } from "./capabilityTexts.ts";
import { TranslationSettings } from "./TranslationSettings.tsx";

/**
 * Stands in both the local config and the errors built for the capability tests, so they speak of
 * the same endpoint.
 */
const ADDRESS = "http://127.0.0.1:11434/v1/chat/completions";
/**
 * A complete local setup. Tests spread it into new objects and change the copy, which keeps it the
 * same for the next one.
 */
const local: TranslationConfig = { provider: "local", apiKeys: {}, model: "qwen", customEndpoint: ADDRESS };

/**
 * Shared by all tests in here. Setting isFull makes saving fail, which is how they reach the error
 * paths.
 */
let disk: ReturnType<typeof installSecureDisk>;

// The disk has to be in place before beforeEach saves for the first time, and the English messages
// before anything is rendered, since the tests compare visible text.
beforeAll(async () => {
  // Both outputs are empty functions, so the failures provoked below don't clutter the test
  // output.
  setLogger(
    createLogger(
      () => {},
      () => {},
    ),
  );
  disk = installSecureDisk();
  await loadMessages("en");
});

// Space is made first: a test that broke off with a full disk would otherwise make this save fail
// too, and its config would leak into the next test.
beforeEach(async () => {
  disk.isFull = false;
  await saveTranslationConfig(DEFAULT_TRANSLATION_CONFIG);
});

/**
 * The config is loaded asynchronously and a skeleton is shown until then. Without settling, the
 * fields that the tests look up wouldn't exist yet.
 */
async function open(layout?: "desktop"): Promise<void> {
  render(
    <MemoryRouter>
      <TranslationSettings layout={layout} />
    </MemoryRouter>,
  );
  await settle();
}

test("a panel says that it has saved once it has, and what went wrong until then", async () => {
  await open();
  const isOn = () => byTestId("llm-enable-on").getAttribute("aria-checked");
  expect(isOn()).toBe("false");
  click(byTestId("llm-enable-on"));
  expect([isOn(), byTestId("model-select").textContent]).toEqual(["true", expect.stringMatching(/deepseek/i)]);
  type(byTestId<HTMLInputElement>("api-key-input"), "sk-1");
  // The panel already shows the new provider and key, yet the disk still has the old config,
  // because nothing is written before the button is pressed.
  expect((await getTranslationConfig()).provider).toBe("none");

  // First the failing save: the label must stay "Save" and a toast must explain. The second
  // attempt uses the same button and the same unsaved edits, which shows that the failure didn't
  // discard them.
  disk.isFull = true;
  const save = byTestId("llm-save-btn");
  click(save);
  await settle();
  expect(save.textContent).toBe("Save");
  expect(useReaderStore.getState().toastMessage).toContain("try again");

  disk.isFull = false;
  click(save);
  await settle();
  expect(save.textContent).toContain("Saved");
  // The model was never picked in this test; it comes from the provider's preset.
  expect(await getTranslationConfig()).toMatchObject({
    provider: "deepseek",
    model: "deepseek-v4-flash",
    apiKeys: { deepseek: "sk-1" },
  });
});

test("a key can be pasted and looked at, another model of its provider chosen, and all of it turned off", async () => {
  // The space and the line break imitate what is often copied along with a key. The field must end
  // up with "sk-2" alone.
  vi.stubGlobal("navigator", { clipboard: { readText: async () => " sk-2\n" } });
  await open();
  click(byTestId("llm-enable-on"));
  const key = byTestId<HTMLInputElement>("api-key-input");
  const [paste, eye] = [".kf-paste", ".kf-eye"].map((button) => document.querySelector<HTMLElement>(button)!);
  click(paste!);
  await settle();
  // The clipboard is read asynchronously, so the stub may go only after settle.
  vi.unstubAllGlobals();
  // Two presses on the eye: the first turns the field into "text", the second back into
  // "password".
  const types = [1, 2].map(() => {
    click(eye!);
    return key.type;
  });
  expect([key.value, types]).toEqual(["sk-2", ["text", "password"]]);
  click(byTestId("model-select"));
  // Takes whichever option isn't selected instead of naming a model, so the test doesn't depend on
  // the list of presets.
  const other = document.querySelector<HTMLElement>('[data-testid^="model-select-option-"][aria-selected=false]')!;
  click(other);
  expect(byTestId("model-select").textContent).toBe(other.textContent);

  // The timers are replaced before the save, because the timeout that resets the label must be
  // created on the fake clock. Time still advances by itself so that settle can finish.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"], shouldAdvanceTime: true });
  click(byTestId("llm-enable-off"));
  click(byTestId("llm-save-btn"));
  await settle();
  // The leading space is the one between the icon and the word in the button.
  expect([byTestId("llm-save-btn").textContent, (await getTranslationConfig()).provider]).toEqual([" Saved", "none"]);
  // The void keeps act from receiving the return value of the timer call; act looks at what its
  // callback returns to tell whether it is asynchronous.
  act(() => void vi.advanceTimersByTime(2000));
  expect(byTestId("llm-save-btn").textContent).toBe("Save");
  vi.useRealTimers();
});

test("an address that is none isn't saved: its field asks for it", async () => {
  await saveTranslationConfig({ ...DEFAULT_TRANSLATION_CONFIG, provider: "custom" });
  await open();
  // The order matters. With both fields empty the address is asked for first; once the loop has
  // typed it, the next save leads to the model.
  for (const [field, value] of [
    ["custom-endpoint-input", "https://models.test/v1/chat/completions"],
    ["custom-model-input", "m"],
  ] as const) {
    // Emptied in each pass, so that the model is certainly missing whatever the config started
    // with.
    type(byTestId<HTMLInputElement>("custom-model-input"), "");
    click(byTestId("llm-save-btn"));
    expect(document.activeElement).toBe(byTestId(field));
    type(byTestId<HTMLInputElement>(field), value);
  }
  click(byTestId("llm-save-btn"));
  await settle();
  expect(await getTranslationConfig()).toMatchObject({ customEndpoint: "https://models.test/v1/chat/completions" });
});

// Covers a failed write, a successful one and a replacement, all on the same row.
test("the page shows a provider as connected only while its key is on the disk", async () => {
  await open("desktop");
  // Submits the form instead of clicking a button, and returns the row's text after saving. The
  // spaces around the key must not reach the disk.
  const connect = async () => {
    type(byTestId<HTMLInputElement>("cloud-input-groq"), " gsk-12345 ");
    act(() => byTestId("cloud-input-groq").closest("form")?.requestSubmit());
    await settle();
    return byTestId("cloud-row-groq").textContent;
  };
  disk.isFull = true;
  expect(await connect()).not.toContain("••••");
  disk.isFull = false;
  // Only the end of the key is shown: "gsk-12345" appears as dots and "2345".
  expect(await connect()).toContain("••••2345");
  expect((await getTranslationConfig()).apiKeys).toEqual({ groq: "gsk-12345" });
  // "Replace" asks for another key.
  click(byTestId("cloud-row-groq").querySelector("button")!);
  expect(await connect()).toContain("••••2345");
});

test("each connected provider shows its own model, and gets another key without the others losing theirs", async () => {
  const apiKeys = { deepseek: "sk-d-1111", openai: "sk-o-2222" };
  // The stored model belongs to the main provider, deepseek. OpenAI has a key but no model in the
  // config.
  await saveTranslationConfig({ provider: "deepseek", apiKeys, model: "deepseek-v4-pro" });
  await open("desktop");
  const row = (provider: string) => byTestId(`cloud-row-${provider}`);
  expect(byTestId("cloud-providers").textContent).toContain("2 connected");
  // The text is matched from its start: name, dots, last four characters of the key, model.
  // DeepSeek shows the stored "deepseek-v4-pro", while OpenAI shows its default and not the main
  // provider's model.
  expect(row("deepseek").textContent).toMatch(/^DeepSeek•+1111deepseek-v4-pro/);
  expect(row("openai").textContent).toMatch(/^OpenAI•+2222gpt-4o-mini/);
  click(row("openai").querySelector("button")!);
  const field = byTestId<HTMLInputElement>("cloud-input-openai");
  // The field for a new key starts empty instead of offering the old key, and the other row
  // doesn't open for editing along with it.
  expect([field.value, field.getAttribute("aria-label"), row("deepseek").querySelector("input")]).toEqual([
    "",
    "OpenAI: sk-...",
    null,
  ]);
  type(field, "sk-o-3333");
  act(() => field.closest("form")?.requestSubmit());
  await settle();
  expect(row("openai").textContent).toContain("3333");
  // One key was replaced in the stored record; the deepseek key beside it must have survived.
  expect((await getTranslationConfig()).apiKeys).toEqual({ ...apiKeys, openai: "sk-o-3333" });
});

test("in a small window the provider is chosen from a list, which says what speaks for each", async () => {
  // setWindowWidth hands back a function that undoes it. Registering that before anything can fail
  // keeps the narrow width out of later tests.
  onTestFinished(setWindowWidth(640));
  await open();
  click(byTestId("llm-enable-on"));
  // A function, because the text has to be read anew after another provider is picked.
  const picker = () => document.querySelector("[data-instance=provider-selector-field]")?.textContent;
  expect(picker()).toMatch(/DeepSeek.*Strong at German grammar$/);
  click(byTestId("provider-selector"));
  const names = Array.from(document.querySelectorAll("[role=option]"), ({ textContent }) => textContent);
  // The dot separates a name from its tag, so filtering for it leaves the options that have one.
  // The others are plain names.
  expect(names.filter((name) => name?.includes("·"))).toEqual(["DeepSeek · Recommended", "Local model · On-device"]);
  click(byTestId("provider-selector-option-openai"));
  expect(picker()).toMatch(/OpenAI.*cheap and fast$/);
});

test("the help says where each provider hands out keys, and Escape closes it alone", async () => {
  // Records when the surrounding dialog would close, so the test can tell which Escape got that
  // far.
  const closed: string[] = [];
  await open();
  // Plays the part of a dialog around the settings. It is registered before the help opens, so the
  // help comes on top of it and must take the first Escape.
  onTestFinished(listenForEscape({ onEscape: () => closed.push("dialog"), exclusive: true }));
  click(byTestId("llm-enable-on"));
  expect(byTestId("api-help-pop").textContent).toContain("Groqconsole.groq.com (free)");
  const label = byTestId("api-help").querySelector<HTMLElement>("[tabindex]")!;
  // Keyboard focus alone has to open the help; there is no click on it in this test.
  act(() => label.focus());
  const pressEscape = () => {
    act(
      () =>
        void document.body.dispatchEvent(
          new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true }),
        ),
    );
    // Spreading makes a copy at the moment of the key press. Returning the array itself would let
    // the second press change the first result.
    return ["open" in byTestId("api-help").dataset, ...closed];
  };
  expect("open" in byTestId("api-help").dataset).toBe(true);
  // The first Escape closes the help and leaves the dialog's list empty. The second finds the help
  // closed and reaches the dialog.
  expect([pressEscape(), pressEscape()]).toEqual([[false], [false, "dialog"]]);
});

test("the models at a typed address are found and put to use", async () => {
  // Mixes chat models with one that can't chat, placed in the middle, so that a mistake in
  // position or in filtering shows up.
  const running = {
    runtime: "vLLM",
    state: "running",
    timeoutMs: 1,
    latencyMs: 1,
    models: [
      { id: "qwen", chat: true },
      { id: "embedder", chat: false },
      { id: "gemma", chat: true },
    ],
  };
  // Without an address nothing is found, so the runtime that appears later can only come from the
  // typed one.
  const discover = async (baseUrl?: string) => (baseUrl ? [{ ...running, baseUrl }] : []);
  vi.stubGlobal("corvane", { localLlm: { discover } });
  await open("desktop");
  // The button toggles the address field. An odd number of clicks leaves it open for the typing
  // that follows.
  const isAsked = [1, 2, 3].map(() => {
    click(document.querySelector<HTMLElement>(".ai-manual button")!);
    return document.querySelector("[data-testid=local-endpoint-input]") !== null;
  });
  expect(isAsked).toEqual([true, false, true]);
  type(byTestId<HTMLInputElement>("local-endpoint-input"), " http://192.168.1.20:8000 ");
  click(byTestId("local-endpoint-add"));
  await settle();
  vi.unstubAllGlobals();
  expect(document.querySelector("[data-testid=local-endpoint-input]")).toBeNull();
  expect(byTestId("local-runtime").textContent).toContain("vLLM");
  const customEndpoint = "http://192.168.1.20:8000/v1/chat/completions";
  // Adding the address chose a model as well: the first of the runtime. The typed base address was
  // trimmed and extended by the chat path.
  expect(await getTranslationConfig()).toMatchObject({ provider: "local", model: "qwen", customEndpoint });
  // Queried anew at each call, because saving a choice redraws the rows.
  const models = () => [...document.querySelectorAll<HTMLElement>("[data-testid=local-model]")];
  /** Which models are chosen, and which are said to be used for something. */
  const marked = () => ["[data-selected]", ":has(.u-tag)"].map((mark) => models().map((model) => model.matches(mark)));
  const onlyFirst = [true, false, false];
  expect(marked()).toEqual([onlyFirst, onlyFirst]);
  // Clicking the embedder at index 1 must change nothing, so "qwen" stays stored. Clicking "gemma"
  // at index 2 replaces it.
  for (const [at, chosen] of [
    [1, "qwen"],
    [2, "gemma"],
  ] as const) {
    click(models()[at]!);
    await settle();
    expect((await getTranslationConfig()).model).toBe(chosen);
  }
  // Reversing [true, false, false] gives [false, false, true]: both the selection and the usage
  // tag have moved to the last row.
  expect(marked()).toEqual([onlyFirst.toReversed(), onlyFirst.toReversed()]);
});

test("each use may have a provider of its own, and the cloud may help out", async () => {
  await saveTranslationConfig({ ...local, apiKeys: { groq: "gsk-1" } });
  await open("desktop");
  const places = () => Array.from(document.querySelectorAll<HTMLElement>(".fp-tag"), ({ dataset }) => dataset.tone);
  const lacksChat = () => document.querySelector("[data-testid=chat-unavailable-hint]") !== null;
  const chosen = (use: string) => byTestId(`feature-provider-${use}`).textContent;
  // Local is the default for the uses, but chat isn't served by it. Hence three places and a hint
  // instead of four places.
  expect([places(), lacksChat(), chosen("chat")]).toEqual([["local", "local", "local"], true, "Follow the default"]);
  // The address of this computer's model doesn't count as a connected cloud provider.
  expect(byTestId("cloud-providers").textContent).toContain("1 connected");
  click(byTestId("feature-provider-chat"));
  // Both changes are made before anything is drawn anew.
  act(() => {
    // Plain DOM clicks within a single act, so the second handler runs before a redraw. If either
    // change were computed from the config as last drawn, it would overwrite the other.
    byTestId("feature-provider-chat-option-groq").click();
    byTestId("feature-fallback-toggle").click();
  });
  await settle();
  // Chat now has a place of its own, the fourth, with the cloud tone, and the hint is gone.
  expect([places(), lacksChat(), chosen("chat")]).toEqual([["local", "local", "local", "cloud"], false, "Groq"]);
  click(byTestId("feature-provider-pos"));
  click(byTestId("feature-provider-pos-option-openai"));
  // Routing a second use must add to the features stored before; chat still goes to groq.
  expect(await getTranslationConfig()).toMatchObject({
    features: { chat: "groq", pos: "openai" },
    fallbackToCloud: true,
  });
  click(byTestId("feature-fallback-toggle"));
  await settle();
  expect((await getTranslationConfig()).fallbackToCloud).toBe(false);
});

test("a connection that lacks something leads to what is missing", async () => {
  await open("desktop");
  const address = byTestId<HTMLInputElement>("cloud-input-custom");
  const submit = () => act(() => address.closest("form")?.requestSubmit());
  // Counts the inputs of the row, which grow from one to three as soon as something is typed as an
  // address, even if it isn't a valid one.
  const fields = () => byTestId("cloud-row-custom").querySelectorAll("input").length;
  expect(fields()).toBe(1);
  type(address, "no address");
  expect(fields()).toBe(3);
  // Each submit leads to the next gap: key, then model, then the address. That one is filled, but
  // "no address" isn't an address, so the last pass only checks the focus.
  for (const missing of ["cloud-key-input-custom", "cloud-model-input-custom", "cloud-input-custom"]) {
    submit();
    expect(document.activeElement).toBe(byTestId(missing));
    if (missing !== "cloud-input-custom") type(byTestId<HTMLInputElement>(missing), "x");
  }
});

test("the first provider that gets a key becomes the main one, and one with a typed address always does", () => {
  // The default config has no provider, so the first one connected takes the main place and brings
  // its preset model along.
  const first = connectCloudProvider(DEFAULT_TRANSLATION_CONFIG, "deepseek", { apiKey: "d" });
  expect(first).toMatchObject({ provider: "deepseek", model: "deepseek-v4-flash" });
  const second = connectCloudProvider(first, "openai", { apiKey: "o" });
  // Compared with toEqual against a copy of the first config, so a second key may add itself and
  // change nothing else, neither provider nor model.
  expect(second).toEqual({ ...first, apiKeys: { deepseek: "d", openai: "o" } });
  // The stored model is DeepSeek's, so asking for OpenAI's must give its default instead.
  expect(modelOf(second, "openai")).toBe("gpt-4o-mini");
  const custom = { apiKey: "c", customEndpoint: "https://models.test/v1", model: "m" };
  expect(connectCloudProvider(second, "custom", custom)).toMatchObject({
    provider: "custom",
    customEndpoint: "https://models.test/v1",
    model: "m",
  });
});

test("an address serves the provider that it was typed for, and no other", () => {
  const routed = { ...local, features: { lookup: "local", chat: "groq" } };
  // Leaving "local" removes the address and the model, and also the lookup route that pointed to
  // "local", since that address no longer serves it. The groq route doesn't depend on the address
  // and stays.
  expect(changeMainProvider(routed, "custom")).toEqual({
    provider: "custom",
    apiKeys: {},
    model: "",
    features: { chat: "groq" },
  });
  // Choosing the provider that is already the main one must not wipe its address.
  expect(changeMainProvider(routed, "local")).toEqual(routed);

  const vendors = ["openai", "anthropic", "deepseek", "kimi", "groq", "siliconflow"];
  expect(providersOffered(local, "lookup")).toEqual([...vendors, "local"]);
  // The same config offers the local model for lookup but not for chat.
  expect(providersOffered(local, "chat")).toEqual(vendors);
  expect(providersOffered({ ...local, provider: "custom" }, "chat")).toEqual([...vendors, "custom"]);
  // A provider that was chosen is still offered.
  expect(providersOffered({ ...local, features: { chat: "custom" } }, "chat")).toEqual([...vendors, "custom"]);
  // Here the spread keeps the rest of the local config. With groq as main provider the leftover
  // address counts for nobody, and "custom" without an address isn't offered either.
  for (const without of [{ provider: "groq" }, { provider: "custom", customEndpoint: "" }]) {
    expect(providersOffered({ ...local, ...without }, "lookup")).toEqual(vendors);
  }
});

/**
 * Runs the real texts and the real display on a handmade result, so no model is needed. It is a
 * component because useT is a hook and can't be called from the test itself.
 */
function ModelTest({ run }: { run: CapabilityTestRun }) {
  return <CapabilityTest {...capabilityTestProps(useT(), "chat", run)} />;
}

test.each([
  ["that isn't there", llmError("LLM_UNREACHABLE", 0, ADDRESS, ""), "Nothing answered at this endpoint"],
  ["that refuses", llmHttpError(404, ADDRESS, '{"error":"no model qwen"}'), '"no model qwen"'],
])("the test of a model %s says why, and that the rest wasn't asked", (_which, { message }, reason) => {
  // A skipped case has no duration, which is displayed as a dash and not as zero.
  const skipped = { state: "skip", verdict: "notRun" } as const;
  const failed = { state: "fail", verdict: "unreachable", ms: 12, failure: message } as const;
  // Only the first case was tried. Its failure message must show up as the detail, while the two
  // after it say that they weren't run.
  const run = { state: "fail" as const, probes: [failed, skipped, skipped], run: async () => {} };
  render(<ModelTest run={run} />);
  const texts = (testId: string) =>
    [...document.querySelectorAll(`[data-testid=${testId}]`)].map(({ textContent }) => textContent);
  expect(texts("capability-detail")).toEqual([expect.stringContaining(reason), "Not run", "Not run"]);
  expect(byTestId("capability-test").textContent).toContain(tWithMessages("en", "settings.capabilityAdviceFail"));
  expect([texts("capability-verdict"), texts("capability-timing")]).toEqual([
    ["No reply", "", ""],
    ["12 ms", "—", "—"],
  ]);
});

// A case under way and a queued one leave the timing blank, unlike a skipped one, which gets a
// dash because no time will follow.
test("while a model is tested, each case says how far it is", () => {
  const asked = { state: "run", verdict: "sending" } as const;
  const probes = [{ state: "pass", verdict: "usable", ms: 5 }, asked, { state: "idle", verdict: "queued" }] as const;
  render(<ModelTest run={{ state: "testing", probes, run: async () => {} }} />);
  const said = ["verdict", "timing"].map((part) =>
    Array.from(document.querySelectorAll(`[data-testid=capability-${part}]`), ({ textContent }) => textContent),
  );
  expect(said).toEqual([
    ["Usable", "Sending…", "Queued"],
    ["5 ms", "", ""],
  ]);
});

test("the test of a model says of each case how it was answered, and how fast", () => {
  // The durations lie around the change of unit: 999 stays in milliseconds, 1000 turns into "1.0
  // s", and 1234 is rounded to "1.2 s".
  const cases = [
    { state: "pass", verdict: "good", ms: 1234 },
    { state: "fail", verdict: "weak", ms: 999 },
    { state: "pass", verdict: "good", ms: 1000 },
  ] as const;
  render(<ModelTest run={{ state: "weak", probes: cases, run: async () => {} }} />);
  const probes = [...document.querySelectorAll("[data-testid=capability-probe]")];
  // Searches inside each probe, so a part that is missing from one leaves an undefined at its
  // index instead of shifting the others.
  const part = (name: string) =>
    probes.map((probe) => probe.querySelector(`[data-testid=capability-${name}]`)?.textContent);
  expect([part("verdict"), part("timing")]).toEqual([
    ["Good", "Weak", "Good"],
    ["1.2 s", "999 ms", "1.0 s"],
  ]);
  // The cases carry no name. Their position decides which they are: lookup first, then analysis,
  // then chat.
  const texts = [
    "settings.probeDetailLookupGood",
    "settings.probeDetailAnalysisWeak",
    "settings.probeDetailChatGood",
  ] as const;
  expect(part("detail")).toEqual(texts.map((text) => tWithMessages("en", text)));
  expect(byTestId("capability-test").textContent).toContain(tWithMessages("en", "settings.capabilityAdviceWeak"));
});
