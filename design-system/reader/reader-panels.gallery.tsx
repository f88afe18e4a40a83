/*
 * Shows the reader's side panels as specimens with fixed sample content: the table of contents
 * while read and while edited, a printed page reference, the book chat with and without a model
 * set up, and the search. Two pieces of state are live, the chat question and the search query, so
 * those fields can be typed in. Sending clears the question; the remaining actions go to a shared
 * function that does nothing. Two helpers build the added and detected chapter rows.
 */
import { useState } from "react";
import { DrawerHeader } from "../dialogs/DrawerHeader.tsx";
import { SlidePanel } from "../dialogs/SlidePanel.tsx";
import { iconUrlFor } from "../foundations/icons.ts";
import { usePaper } from "../foundations/PaperContext.ts";
import { Specimen, Stage } from "../gallery/Specimen.tsx";
import { SAMPLES } from "../gallery/samples.ts";
import {
  ChatCitation,
  ChatComposer,
  ChatGate,
  ChatIncomplete,
  ChatList,
  ChatMessage,
  ChatPanel,
  ChatScope,
  ChatWeak,
} from "./Chat.tsx";
import { SearchCountLabel, SearchField, SearchOverlay, SearchOverlayList, SearchResultItem } from "./SearchOverlay.tsx";
import { PageJumpText, TocJumpRow } from "./TocJumpRow.tsx";
import {
  TocEditingHead,
  TocEditorHint,
  TocPanelScroll,
  TocRow,
  TocRowActions,
  TocRowIconButton,
  TocRowLabel,
  TocRowLevel,
  TocRowOk,
  TocRowPage,
  TocRowRename,
  TocRowRenameInput,
  TocRowSource,
  TocRowStep,
  TocRows,
} from "./TocRow.tsx";

/**
 * Fills the callbacks that the components take, so that a press in the gallery has no effect.
 */
const nothing = () => {};
/**
 * `as const` keeps the type of `role` at the literal "user"; without it the type would widen to
 * string.
 */
const USER = { role: "user" } as const;
const ASSISTANT = { role: "assistant" } as const;

/**
 * A row for a chapter added by hand, with the full set of actions. Level 1 is the lower limit and
 * level 3 the upper: at 1 the outdent step looks spent and the label of the next part follows the
 * row, at 3 the indent step looks spent, and at 2 both steps look usable.
 */
function Added({ title, level }: { title: string; level: number }) {
  return (
    <TocRow level={level} partLabel={level === 1 ? "Part two" : undefined}>
      <TocRowLabel title={title} level={level} />
      <TocRowSource label="Added" added />
      <TocRowPage label="112" />
      <TocRowActions>
        <TocRowStep glyph="‹" label="Outdent" atEnd={level === 1} onClick={nothing} />
        <TocRowLevel level={level} />
        <TocRowStep glyph="›" label="Indent" atEnd={level === 3} onClick={nothing} />
        <TocRowIconButton icon="pencil" label="Rename" onClick={nothing} />
        <TocRowIconButton icon="x" label="Delete chapter" onClick={nothing} />
      </TocRowActions>
    </TocRow>
  );
}

/**
 * A row for a detected chapter, which has one action and no level steps. `hidden` flips both the
 * icon and its label: a visible row offers "Hide" with eye-off, a hidden one "Restore" with eye.
 */
function Detected({ title, hidden }: { title: string; hidden?: boolean }) {
  return (
    <TocRow auto hidden={hidden} level={1}>
      <TocRowLabel title={title} level={1} />
      <TocRowSource label="Detected" />
      <TocRowPage label="7" />
      <TocRowActions>
        <TocRowIconButton icon={hidden ? "eye" : "eye-off"} label={hidden ? "Restore" : "Hide"} onClick={nothing} />
      </TocRowActions>
    </TocRow>
  );
}

export default function ReaderPanels() {
  // Read once, at the top as hooks require, and then passed to three panels: the chat with its
  // messages, the chat without a model and the search.
  const paper = usePaper();
  // Starts empty, so that the placeholder shows, and sending empties it again.
  const [question, setQuestion] = useState("");
  // Starts filled, to show the field with a query in it. The matches and their counts below are
  // fixed, so a changed query leaves them as they are.
  const [query, setQuery] = useState("Traum");
  // Built ahead as an element, since the composer takes it as a prop and not as a child.
  const scope = (
    <ChatScope iconUrl={iconUrlFor("book-open")} model="qwen3-4b" changeLabel="Change" onChange={nothing}>
      Up to page 112
    </ChatScope>
  );
  // The match offsets count characters of the snippet from 0 and must be kept in step with the
  // text. In the first result, 0 with length 5 covers "Träum" and 12 with length 5 covers "Traum".
  // In the second, four characters stand before the German sample, so a sample of another length
  // moves the word away from offset 47. The rename field keeps "Der Abend" whatever is typed,
  // because its value is a constant. The contents line without `page` shows how a row looks with
  // no number.
  return (
    <>
      <Specimen name="Table of contents">
        <Stage height={520}>
          <SlidePanel position="left">
            <DrawerHeader title="Contents" count="12 chapters" variant="label" edge="bar" onClose={nothing} />
            <TocPanelScroll>
              <TocJumpRow title="I" level={1} page="3" onClick={nothing} />
              <TocJumpRow title="Als Gregor Samsa eines Morgens erwachte" level={2} page="4" active onClick={nothing} />
              <TocJumpRow title={SAMPLES.de} level={3} page="18" onClick={nothing} />
              <TocJumpRow title="第二回　賈夫人仙逝揚州城" level={1} page="112" onClick={nothing} />
              <TocJumpRow title={SAMPLES.ru} level={2} onClick={nothing} />
            </TocPanelScroll>
          </SlidePanel>
        </Stage>
        <Stage height={520}>
          <SlidePanel position="left">
            <DrawerHeader title="Contents" count="12 chapters" variant="label" edge="bar" onClose={nothing} />
            <TocPanelScroll>
              <TocEditingHead label="Editing chapters" hint="1 added, 1 hidden, 0 edited — not saved yet." />
              <TocRows>
                <Detected title="Erstes Kapitel" />
                <Detected title="Impressum" hidden />
                <Added title="Der Morgen" level={1} />
                <Added title={SAMPLES.de} level={2} />
                <TocRow level={1}>
                  <TocRowRename>
                    <TocRowRenameInput value="Der Abend" onChange={nothing} />
                    <TocRowOk label="OK" onClick={nothing} />
                  </TocRowRename>
                </TocRow>
              </TocRows>
              <TocEditorHint text="Select a heading in the page to stage a new chapter." />
            </TocPanelScroll>
          </SlidePanel>
        </Stage>
      </Specimen>
      <Specimen name="PageJumpText">
        <p>
          Drittes Kapitel . . . . <PageJumpText label="112" onJump={nothing} />
        </p>
      </Specimen>
      <Specimen name="Book chat">
        <Stage height={560}>
          <SlidePanel>
            <DrawerHeader title="Ask the book" edge="bar" onClose={nothing} />
            <ChatPanel paper={paper}>
              <ChatList>
                <ChatWeak>This model is small; check what it says.</ChatWeak>
                <ChatMessage {...USER}>Why can't Gregor open the door?</ChatMessage>
                <ChatMessage
                  {...ASSISTANT}
                  cite={
                    <ChatCitation
                      quote="…er hatte keine eigentlichen Zähne"
                      where="Page 21, paragraph 3"
                      onJump={nothing}
                    />
                  }
                >
                  He has no hands any more. He turns the key with his jaws, and hurts himself doing so.
                </ChatMessage>
                <ChatMessage {...USER}>他为什么不说话？</ChatMessage>
                <ChatMessage {...ASSISTANT} streaming>
                  因为他的声音
                </ChatMessage>
                <ChatIncomplete message="The answer broke off." retryLabel="Try again" onRetry={nothing} />
              </ChatList>
              <ChatComposer
                value={question}
                onChange={setQuestion}
                onSubmit={() => setQuestion("")}
                placeholder="Ask about this book"
                sendLabel="Send"
                scope={scope}
              />
            </ChatPanel>
          </SlidePanel>
        </Stage>
        <Stage height={560}>
          <SlidePanel>
            <DrawerHeader title="Ask the book" edge="bar" onClose={nothing} />
            <ChatPanel paper={paper}>
              <ChatGate ctaLabel="Open settings" onOpenSettings={nothing}>
                Set up a language model to talk about your book.
              </ChatGate>
            </ChatPanel>
          </SlidePanel>
        </Stage>
      </Specimen>
      <Specimen name="Search">
        <Stage height={480}>
          <SearchOverlay paper={paper}>
            <SlidePanel>
              <SearchField
                query={query}
                onQueryChange={setQuery}
                placeholder="Search this book"
                countLabel="2 / 14"
                labels={{ prev: "Previous match", next: "Next match", close: "Close" }}
                onPrev={nothing}
                onNext={nothing}
                onClose={nothing}
              />
              <SearchOverlayList>
                <SearchCountLabel label="14 matches" />
                <SearchResultItem
                  snippet="Träume. Ein Traum war es nicht. Sein Zimmer"
                  matchOffsets={[
                    { start: 0, length: 5 },
                    { start: 12, length: 5 },
                  ]}
                  sourceLabel="Page 3"
                  hitCount={2}
                  onSelect={nothing}
                />
                <SearchResultItem
                  snippet={`…im ${SAMPLES.de}straum lag still…`}
                  matchOffsets={[{ start: 47, length: 5 }]}
                  sourceLabel="Page 88"
                  active
                  onSelect={nothing}
                />
                <SearchResultItem snippet={SAMPLES.zh} sourceLabel="Page 101" onSelect={nothing} />
              </SearchOverlayList>
            </SlidePanel>
          </SearchOverlay>
        </Stage>
      </Specimen>
    </>
  );
}
