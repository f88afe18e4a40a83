import type { MouseEvent, ReactNode } from "react";
import { type Translate, useT } from "#core/base/locale/translate.ts";
import type { VocabularyEntry } from "#core/data/backend/records/vocabulary.ts";
import { maskWord } from "#core/study/review/spellDrill.ts";
import { type Noun, readNoun } from "#core/study/words/nouns.ts";
import { flagAttr } from "#design/foundations/markup.ts";
import { usePaper } from "#design/foundations/PaperContext.ts";
import { activateOnEnterOrSpace } from "#design/interaction/activateOnEnterOrSpace.ts";
import { DeleteWordButton } from "./DeleteWordButton.tsx";
import { DrillInput } from "./DrillInput.tsx";
import type { SpellDrillControl } from "./useSpellDrill.ts";
import { VerbDrillTable } from "./VerbDrillTable.tsx";

const DAY_MS = 86_400_000;
/** A word is the stronger the longer it may rest: with more days than each of these, it gains a point. */
const STRENGTH_DAYS = [0, 3, 7];

interface VocabWordEntryProps {
  entry: VocabularyEntry;
  pos: string;
  drill: SpellDrillControl;
  /** Whether the verb's table is open. */
  expanded: boolean;
  onToggleVerb: () => void;
  armed: boolean;
  onDelete: () => void;
}

export function VocabWordEntry({ entry, pos, drill, expanded, onToggleVerb, armed, onDelete }: VocabWordEntryProps) {
  const t = useT();
  const { id, posCategory, meaning } = entry;
  const lemma = entry.baseForm || entry.word;
  const noun = readNoun(lemma, entry, entry.language);
  const headword = noun?.headword ?? lemma;
  const isSpelling = drill.spelling.has(pos) && !(pos === "verb" && drill.verbMode === "conjugation");
  const hidden = isSpelling && !drill.answers.correct.has(id);
  const restingDays = daysUntil(entry.nextReviewAt);
  const strength = vocabStrength(restingDays);
  return (
    <div className="vocab-word" data-testid={`vocab-card-${id}`} data-word={headword} data-pos={pos}>
      <div data-testid="vocab-word-card" className="u-contents">
        <VerbToggle id={id} isVerb={posCategory === "verb"} expanded={expanded} onToggle={onToggleVerb}>
          <div
            className="vocab-word-card"
            data-paper={usePaper() === "night" ? "night" : undefined}
            data-pos={posCategory ?? undefined}
            data-article={noun?.article}
            data-strength={strength}
            data-hidden={flagAttr(hidden)}
          >
            <div className="vocab-word-line">
              {isSpelling && drill.answers.wrong.has(id) && <span className="vocab-word-missed">*</span>}
              <Headword headword={headword} noun={noun} hidden={hidden} language={entry.language} />
              <DeleteWordButton word={hidden ? meaning : headword} armed={armed} onPress={onDelete} />
              <VocabDueLabel date={entry.nextReviewAt} />
            </div>
            {meaning && <VocabWordGloss meaning={meaning} />}
            {hidden && (
              <DrillInput
                testId={`spell-input-${id}`}
                questionKey={id}
                expected={headword}
                article={noun?.article}
                label={meaning || t("vocab.spelling")}
                drill={drill}
              />
            )}
            <div className="vocab-strength" aria-hidden="true">
              {[1, 2, 3, 4].map((pip) => (
                <span key={pip} data-on={flagAttr(pip <= strength)} />
              ))}
            </div>
          </div>
        </VerbToggle>
      </div>
      {expanded && posCategory === "verb" && <VerbDrillTable entry={entry} headword={headword} drill={drill} />}
    </div>
  );
}

interface VerbToggleProps {
  id: string;
  isVerb: boolean;
  expanded: boolean;
  onToggle: () => void;
  children: ReactNode;
}

/** A press on a verb shows how it is conjugated. */
function VerbToggle({ id, isVerb, expanded, onToggle, children }: VerbToggleProps) {
  if (!isVerb) return children;
  const toggleUnlessTyping = ({ target }: MouseEvent) => {
    if (!(target instanceof HTMLInputElement)) onToggle();
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: the card holds fields and buttons, which a button can't
    <div
      role="group"
      data-testid={`verb-expand-${id}`}
      className="corvane-ia"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keys open it too
      tabIndex={0}
      data-open={flagAttr(expanded)}
      onClick={toggleUnlessTyping}
      onKeyDown={activateOnEnterOrSpace(onToggle)}
    >
      {children}
    </div>
  );
}

interface HeadwordProps {
  headword: string;
  noun: Noun | undefined;
  hidden: boolean;
  language: string;
}

function Headword({ headword, noun, hidden, language }: HeadwordProps) {
  const t = useT();
  const shown = (word: string) => (
    <span className="vocab-word-text" lang={language}>
      {hidden ? maskWord(word) : word}
    </span>
  );
  if (!noun) return shown(headword);
  return (
    <>
      <span className="vocab-word-article" data-gender={noun.gender} lang={language}>
        {noun.article}
      </span>
      {shown(noun.noun)}
      {noun.genderMark && <span className="vocab-word-plural">{noun.genderMark}</span>}
      {noun.plural && !hidden && (
        <span className="vocab-word-plural">{t("vocab.pluralShort", { form: noun.plural })}</span>
      )}
    </>
  );
}

/** The meaning of a word, which may be given in two languages: "house · 房子". */
function VocabWordGloss({ meaning }: { meaning: string }) {
  const [first = "", second] = meaning.split(" · ");
  const glosses = second === undefined ? [first] : [first, second];
  return (
    <div className="vocab-word-gloss">
      {glosses.map((gloss) => (
        <span key={gloss} data-script={isCjk(gloss) ? "cjk" : "latin"}>
          {gloss}
        </span>
      ))}
    </div>
  );
}

function isCjk(text: string): boolean {
  return /[\u3000-\u9fff\uf900-\ufaff\uac00-\ud7af]/.test(text);
}

function VocabDueLabel({ date }: { date: string | null }) {
  return <span className="vocab-word-due">{dueText(nightsUntil(date), useT())}</span>;
}

function dueText(days: number, t: Translate): string {
  if (days <= 0) return t("vocab.dueToday");
  return days === 1 ? t("vocab.dueTomorrow") : t("vocab.dueInDays", { days });
}

/** What is due in half an hour is due today, unless midnight comes first. */
function nightsUntil(date: string | null): number {
  const midnightOf = (time: number) => new Date(time).setHours(0, 0, 0, 0);
  return Math.round((midnightOf(Date.parse(date ?? "")) - midnightOf(Date.now())) / DAY_MS) || 0;
}

function daysUntil(date: string | null): number {
  return (Date.parse(date ?? "") - Date.now()) / DAY_MS || 0;
}

/** How well a word is known, from 1 to 4. */
function vocabStrength(restingDays: number): number {
  return 1 + STRENGTH_DAYS.filter((days) => restingDays > days).length;
}
