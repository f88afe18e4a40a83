/*
 * Shows the review and vocabulary components in their various states, with sample words instead of
 * a real deck. Elements that several samples share are built once at module level and put into the
 * cards as props. Nothing is graded or flipped here, since those handlers do nothing; each card's
 * side is fixed by its `flipped` prop. The only thing that reacts through state of this component
 * is the language filter, which opens and closes.
 */
import { useState } from "react";
import { UnderlineInput } from "../controls/UnderlineInput.tsx";
import { Button } from "../foundations/Button.tsx";
import { Icon } from "../foundations/Icon.tsx";
import { usePaper } from "../foundations/PaperContext.ts";
import { Specimen } from "../gallery/Specimen.tsx";
import { SAMPLES } from "../gallery/samples.ts";
import { GradeRow } from "../pages/GradeRow.tsx";
import { BookVocabTitle } from "./BookVocabTitle.tsx";
import { CardFace, CardFaceHint } from "./CardFace.tsx";
import { CardSlot } from "./CardSlot.tsx";
import { CardWash } from "./CardWash.tsx";
import {
  Flashcard,
  FlashcardBook,
  FlashcardFace,
  FlashcardFrontHint,
  FlashcardHead,
  FlashcardMeaning,
  FlashcardPos,
  FlashcardQuote,
  FlashcardWordLine,
} from "./Flashcard.tsx";
import { HairlineProgress } from "./HairlineProgress.tsx";
import { SpellingStage } from "./SpellingStage.tsx";
import {
  VOCAB_EMPTY_ICON_CLASS,
  VocabBookGridSkeleton,
  VocabEmpty,
  VocabLanguageFilter,
  VocabPage,
  VocabStats,
  VocabTitleRow,
} from "./VocabPage.tsx";

/**
 * Passing it as `onFlip` still matters: it makes a sample card focusable and clickable, as a card
 * that can be turned is, although the side never changes.
 */
const nothing = () => {};
/**
 * Shared by the front and the back. React elements are immutable, so one can stand in several
 * places at once. The long book title shows how the head copes with little room.
 */
const head = (
  <FlashcardHead>
    <FlashcardPos label="noun" category="noun" />
    <FlashcardBook>Die Leiden des jungen Werthers und andere Erzählungen</FlashcardBook>
  </FlashcardHead>
);
/**
 * Used on both sides of the card as the word line's `action`.
 */
const speak = <Button variant="speak" title="Listen" />;
/**
 * Given to the slot as its bar, and only for the card that shows its back.
 */
const grades = (
  <GradeRow
    grades={[
      { tone: "again", label: "Don't know", onSelect: nothing },
      { tone: "fuzzy", label: "Fuzzy", onSelect: nothing },
      { tone: "good", label: "Know", onSelect: nothing },
    ]}
  />
);

/**
 * A component rather than a constant like `back`, because the word differs between the samples.
 * The article stays "die" for each of them, including the long sample and the Chinese one, so it
 * is there for the layout and not for the grammar.
 */
function Front({ word }: { word: string }) {
  return (
    <FlashcardFace side="front" head={head} hint={<FlashcardFrontHint>Click to flip</FlashcardFrontHint>}>
      <FlashcardWordLine side="front" gender="die" genderCategory="feminine" action={speak}>
        {word}
      </FlashcardWordLine>
    </FlashcardFace>
  );
}

/**
 * The spaces in `before` and `after` are needed, as the quote joins its parts without adding any.
 */
const back = (
  <FlashcardFace side="back" head={head}>
    <FlashcardWordLine side="back" gender="die" genderCategory="feminine" action={speak}>
      Verwandlung
    </FlashcardWordLine>
    <FlashcardMeaning>transformation, metamorphosis</FlashcardMeaning>
    <FlashcardQuote before="Die " hit="Verwandlung" after=" begann." translation="The transformation began." />
  </FlashcardFace>
);

export default function Review() {
  // Read here for `CardWash`, which takes the paper as a prop and doesn't look it up in the
  // context.
  const paper = usePaper();
  // Changed only by the filter's toggle. Choosing an option does nothing, so the filter's value
  // stays "all".
  const [isFilterOpen, setFilterOpen] = useState(false);
  // Common to the three spelling samples, which spread it and add their own props. With two
  // characters typed of "Wort", places 0 and 1 show "W" and "o" and places 2 and 3 stay empty. The
  // sample without slots shows a blank rule instead, and the one with an `answer` shows that in
  // place of the letters.
  const stage = { prompt: "transformation", word: "Wort", typedCount: 2, checkLabel: "Check", onCheck: nothing };
  // A `bar` of null keeps the space under a card, so ungraded cards line up with the one that has
  // grades; the spelling cards leave `bar` out and get no such space. They also have no `onFlip`,
  // so the card itself takes no focus. The second book title omits both action labels and shows
  // neither link nor print button. In the washes the second colour sits at 104 minus `x`: 38 gives
  // 66%, and 46 gives 58%.
  return (
    <>
      <Specimen name="Flashcard">
        <CardSlot bar={null}>
          <Flashcard flipped={false} onFlip={nothing} front={<Front word="Verwandlung" />} />
        </CardSlot>
        <CardSlot bar={grades}>
          <Flashcard flipped onFlip={nothing} back={back} />
        </CardSlot>
        <CardSlot bar={null}>
          <Flashcard flipped={false} exitDir="left" onFlip={nothing} front={<Front word={SAMPLES.de} />} />
        </CardSlot>
        <CardSlot bar={null}>
          <Flashcard flipped={false} onFlip={nothing} front={<Front word="满纸荒唐言" />} />
        </CardSlot>
      </Specimen>
      <Specimen name="SpellingStage">
        <CardSlot>
          <Flashcard flipped={false} drill={<SpellingStage {...stage} showSlots hint="Four letters" />} />
        </CardSlot>
        <CardSlot>
          <Flashcard flipped={false} drill={<SpellingStage {...stage} showSlots={false} compact />} />
        </CardSlot>
        <CardSlot>
          <Flashcard flipped={false} drill={<SpellingStage {...stage} showSlots answer={<b>Wort</b>} />} />
        </CardSlot>
      </Specimen>
      <Specimen name="CardFace">
        <CardSlot>
          <CardFace
            pos="verb"
            posCategory="verb"
            book="Die Verwandlung"
            body="center"
            hint={<CardFaceHint>Enter to check · ⌘R to replay</CardFaceHint>}
          >
            <UnderlineInput value="verwandeln" ariaLabel="Answer" onChange={nothing} onEnter={nothing} />
          </CardFace>
        </CardSlot>
      </Specimen>
      <Specimen name="HairlineProgress" flow="column">
        <HairlineProgress percent={40} counter="4/10" />
      </Specimen>
      <Specimen name="BookVocabTitle" flow="column">
        <BookVocabTitle
          backHref="#"
          title="Die Verwandlung"
          meta="German · 24 words"
          reviewLabel="Review this book"
          reviewHref="#"
          printLabel="Print / PDF"
          onPrint={nothing}
        />
        <BookVocabTitle backHref="#" title={SAMPLES.ru} meta="Russian · no words" reviewHref="#" onPrint={nothing} />
      </Specimen>
      <Specimen name="CardWash">
        <div style={{ position: "relative", width: 260, height: 160 }}>
          <CardWash hue="#2a4f6b" hue2="#b8917a" x={38} y={24} paper={paper} />
        </div>
        <div style={{ position: "relative", width: 260, height: 160 }}>
          <CardWash hue="#9a5b5b" hue2="#c8a878" x={46} y={36} hovered paper={paper} />
        </div>
      </Specimen>
      <Specimen name="VocabPage" flow="column">
        <VocabPage ownHeader backLabel="Back">
          <VocabTitleRow
            title="Vocabulary"
            stats={<VocabStats label="124 words · 3 books" />}
            filter={
              <VocabLanguageFilter
                allLabel="All books"
                options={[{ value: "de", label: "German" }]}
                value="all"
                open={isFilterOpen}
                onToggle={() => setFilterOpen(!isFilterOpen)}
                onSelect={nothing}
              />
            }
            reviewLabel="Review 12 Due"
            onReview={nothing}
          />
          <VocabBookGridSkeleton />
          <VocabEmpty
            icon={
              <span className={VOCAB_EMPTY_ICON_CLASS}>
                <Icon name="graduation-cap" size={32} />
              </span>
            }
            message="No vocabulary yet"
            hint="Mark words while reading, and they collect here book by book."
          />
        </VocabPage>
      </Specimen>
    </>
  );
}
