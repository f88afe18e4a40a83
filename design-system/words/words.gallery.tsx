/*
 * Lays out samples of the word components, one Specimen for each group: cards, conjugation tables,
 * sentence tokens and the margin list. The data above the component is fixed and shared between
 * specimens, and the handler does nothing, so a sample shows looks rather than behaviour. The
 * cards run from a full entry with article and source to a bare gloss, a skeleton and a long word
 * from SAMPLES.
 */
import { Button } from "../foundations/Button.tsx";
import { iconUrlFor } from "../foundations/icons.ts";
import { usePaper } from "../foundations/PaperContext.ts";
import { Specimen } from "../gallery/Specimen.tsx";
import { SAMPLES } from "../gallery/samples.ts";
import { ConjugationTable } from "./ConjugationTable.tsx";
import { MarginVocabList } from "./MarginVocabList.tsx";
import { PosToken } from "./PosToken.tsx";
import {
  WordCard,
  WordCardActions,
  WordCardArticle,
  WordCardGloss,
  WordCardInflection,
  WordCardLemma,
  WordCardPos,
  WordCardPosDot,
  WordCardPosRow,
  WordCardSkeleton,
  WordCardSource,
  WordCardSpeakSlot,
  WordCardTitleRow,
  WordCardWord,
} from "./WordCard.tsx";

/**
 * Given to the active tokens so that they have a handler to call on a click or key press, without
 * anything happening in the gallery.
 */
const nothing = () => {};
/**
 * One element is reused in several cards. That works because a React element is only a
 * description: each place where it is rendered gets its own instance.
 */
const speak = (
  <WordCardSpeakSlot>
    <Button variant="speak" title="Listen" />
  </WordCardSpeakSlot>
);
/**
 * The forms of a person stand in the order of the tenses passed to the table: first Präsens, then
 * Präteritum. Stem and ending join to the full form, so "verwandel" and "test" give
 * "verwandeltest". The first person has the stem "verwandl", as its present is "verwandle". A new
 * tense needs a further form in each row; the narrow sample cuts every row to its first form to
 * match its single tense.
 */
const PRESENT = [
  {
    person: "ich",
    forms: [
      { stem: "verwandl", ending: "e" },
      { stem: "verwandel", ending: "te" },
    ],
  },
  {
    person: "du",
    forms: [
      { stem: "verwandel", ending: "st" },
      { stem: "verwandel", ending: "test" },
    ],
  },
  {
    person: "er/sie/es",
    forms: [
      { stem: "verwandel", ending: "t" },
      { stem: "verwandel", ending: "te" },
    ],
  },
];
/**
 * Category and badge may be left out, as for "Als", which has no badge. The word also serves as
 * the React key below, so a word may occur only once in this sentence. "conjunction" and "article"
 * aren't in CONTENT_POS, which lets the sample show both kinds of token side by side: "eines"
 * without the content mark, "Morgens" with it.
 */
const SENTENCE: [word: string, category?: string, badge?: string][] = [
  ["Als", "conjunction"],
  ["Gregor", "noun"],
  ["eines", "article", "Gen"],
  ["Morgens", "noun", "Gen"],
  ["aus", "preposition"],
  ["unruhigen", "adjective"],
  ["Träumen", "noun", "Dat"],
  ["plötzlich", "adverb"],
  ["erwachte", "verb"],
];

export default function Words() {
  // Read once here for ConjugationTable and PosToken, which are handed the paper as a prop.
  // WordCard, WordCardActions and MarginVocabList fetch it from the context on their own.
  const paper = usePaper();
  return (
    <>
      <Specimen name="WordCard">
        <WordCard marked>
          <WordCardTitleRow>
            <WordCardArticle gender="feminine">die</WordCardArticle>
            <WordCardWord>Verwandlung</WordCardWord>
            {speak}
          </WordCardTitleRow>
          <WordCardPosRow>
            <WordCardPosDot />
            <WordCardPos pos="noun">noun</WordCardPos>
            <WordCardInflection>plural: Verwandlungen</WordCardInflection>
          </WordCardPosRow>
          <WordCardGloss>transformation, metamorphosis</WordCardGloss>
          <WordCardSource>Die Verwandlung begann mit einem unruhigen Traum.</WordCardSource>
        </WordCard>
        <div className="wp">
          <WordCard>
            <WordCardTitleRow>
              <WordCardWord>plötzlich</WordCardWord>
              {speak}
            </WordCardTitleRow>
            <WordCardGloss>suddenly</WordCardGloss>
          </WordCard>
          <WordCardActions>
            <Button variant="primary" size="sm" className="word-card-mark">
              Add to vocabulary
            </Button>
            <Button variant="text" size="sm">
              Analyse sentence
            </Button>
            <Button variant="icon" iconUrl={iconUrlFor("x")} aria-label="Close" />
          </WordCardActions>
        </div>
        <WordCard>
          <WordCardTitleRow>
            <WordCardWord>verwandelt</WordCardWord>
            <WordCardLemma>ver·wandeln</WordCardLemma>
            {speak}
          </WordCardTitleRow>
          <WordCardPosRow>
            <WordCardPosDot />
            <WordCardPos pos="verb">verb</WordCardPos>
          </WordCardPosRow>
          <WordCardGloss>to transform</WordCardGloss>
          <ConjugationTable tenses={["Präsens", "Präteritum"]} rows={PRESENT} paper={paper} />
        </WordCard>
        <WordCard>
          <WordCardSkeleton />
        </WordCard>
        <WordCard>
          <WordCardTitleRow>
            <WordCardArticle gender="masculine">der</WordCardArticle>
            <WordCardWord>{SAMPLES.de}</WordCardWord>
            {speak}
          </WordCardTitleRow>
          <WordCardGloss>船长：多瑙河蒸汽船公司</WordCardGloss>
        </WordCard>
      </Specimen>
      <Specimen name="ConjugationTable">
        <div style={{ width: 240 }}>
          <ConjugationTable
            tenses={["Präsens"]}
            rows={PRESENT.map(({ person, forms }) => ({ person, forms: forms.slice(0, 1) }))}
            paper={paper}
          />
        </div>
        <div style={{ width: 240 }}>
          <ConjugationTable
            tenses={[]}
            rows={["Present", "Past", "Past Participle"].map((person) => ({
              person,
              forms: [{ stem: "walk", ending: "" }],
            }))}
            paper={paper}
          />
        </div>
        <div style={{ width: 240 }}>
          <ConjugationTable loading tenses={[]} rows={[]} />
        </div>
      </Specimen>
      <Specimen name="PosToken" flow="column">
        <p style={{ fontSize: 20, lineHeight: 1.7 }}>
          {SENTENCE.map(([word, category, badge]) => (
            <span key={word}>
              <PosToken
                tone="active"
                word={word}
                category={category}
                badge={badge}
                title={category}
                paper={paper}
                onClick={nothing}
              />{" "}
            </span>
          ))}
          <PosToken tone="disabled" word="…" />
          <PosToken tone="punctuation" word="." />
        </p>
      </Specimen>
      <Specimen name="MarginVocabList">
        <div style={{ position: "relative", width: 160, height: 260 }}>
          <MarginVocabList
            label="Marked on this page"
            rows={[
              { n: "1", word: "Verwandlung", gloss: "transformation" },
              { n: "2", word: "Ungeziefer", gloss: "vermin", covered: true },
              { n: "3", word: SAMPLES.de, gloss: "captain of the Danube steamship company" },
              { n: "10", word: "猫", gloss: "ねこ · cat" },
            ]}
          />
        </div>
      </Specimen>
    </>
  );
}
