/*
 * Shows the shelf's toolbar, cards and empty states with sample books and callbacks that mostly do
 * nothing. `Card` stands in for the frame that a screen puts round `BookCardInfo`, and keeps its
 * own title and hover state. `Shelf` holds the toolbar's choices, so the controls respond, but the
 * books beneath are neither filtered nor sorted by them.
 */
import { useState } from "react";
import { iconUrlFor } from "../foundations/icons.ts";
import { flagAttr } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";
import { Specimen } from "../gallery/Specimen.tsx";
import { BOOKS } from "../gallery/samples.ts";
import { BookCardInfo, type BookCardInfoProps } from "./BookCardInfo.tsx";
import { BookShelf, ShelfBlank, ShelfGrid } from "./BookShelf.tsx";
import { BookshelfLoading } from "./BookshelfLoading.tsx";
import { makeCoverArt } from "./coverArt.ts";
import { GeneratedCoverArt } from "./GeneratedCoverArt.tsx";
import { ShelfToolbar, type ShelfToolbarProps } from "./ShelfToolbar.tsx";

const nothing = () => {};
/**
 * The two places a book can be kept in; `Card` alternates between them by position, the even ones
 * being in the cloud.
 */
const CLOUD = { label: "Cloud", tooltip: "Kept in your account", iconUrl: iconUrlFor("cloud") };
const LOCAL = { label: "This computer", tooltip: "Only here", iconUrl: iconUrlFor("hard-drive") };
/**
 * Both acts together, or `vocab` picked out alone, to show a card with two buttons' worth of data
 * and with one.
 */
const ACTS = {
  vocab: { label: "Review words", count: 12, onClick: nothing },
  recall: {
    label: "Cover & recall",
    count: 3,
    onClick: nothing,
    help: "Your marks and words due today become blanks. Fill them in from memory.",
  },
};

/** The frame that the shelf's screen builds around the text of a card. */
function Card({ at, ...info }: { at: number } & Partial<BookCardInfoProps>) {
  // `at` must be a valid position in the samples, as the assertion hides a miss from the type
  // checker. The specimens below reach up to 8.
  const book = BOOKS[at]!;
  const paper = usePaper();
  // A rename lives in this card alone and is lost when it unmounts. The cover goes on using
  // `book.title`, since art made from the new title would change its picture.
  const [title, setTitle] = useState(book.title);
  const [hovered, setHovered] = useState(false);
  // `info` is spread after the defaults, so a specimen can replace any of them. A forced `hovered`
  // therefore reaches the text, while the frame's own flag still follows the pointer. A missing
  // `state` counts as ready, both for the frame and through the default. The progress stays within
  // 0 to 100: position 4 gives 92, and position 5 gives 115 % 101 = 14.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the card only shows more while the pointer is on it
    <div
      className="book-card"
      data-paper={paper}
      data-layout="row"
      data-hovered={flagAttr(hovered)}
      data-disabled={info.state && info.state !== "ready" ? "true" : undefined}
      onMouseEnter={() => setHovered(true)}
      onMouseLeave={() => setHovered(false)}
    >
      <div className="book-card-cover" lang={book.lang}>
        <GeneratedCoverArt
          seed={makeCoverArt(book.title)}
          title={book.title}
          author={book.author}
          showType
          paper={paper}
        />
      </div>
      <BookCardInfo
        title={title}
        onRename={setTitle}
        author={book.author}
        progress={(at * 23) % 101}
        state="ready"
        processingLabel="Processing..."
        errorLabel="Processing failed"
        languageLabel="German"
        store={at % 2 ? LOCAL : CLOUD}
        hovered={hovered}
        {...info}
      />
    </div>
  );
}

export default function Shelf() {
  const paper = usePaper();
  // Held here because the toolbar's controls are controlled; without it, typed text would not stay
  // in the field.
  const [query, setQuery] = useState("");
  const [lang, setLang] = useState("all");
  const [sort, setSort] = useState("recent");
  const [store, setStore] = useState("all");
  // One object feeds the wide and the narrow toolbar, so a choice made in one shows in the other
  // at once. Each layout takes what it has room for: the sorting appears in the wide one, and the
  // add button in the narrow one.
  const toolbar: ShelfToolbarProps = {
    count: "42 Books",
    lang: {
      options: [
        { value: "all", label: "All languages", count: "42" },
        { value: "de", label: "German", count: "30" },
      ],
      value: lang,
      onSelect: setLang,
    },
    sorts: {
      options: [
        { value: "recent", label: "Recent" },
        { value: "progress", label: "Progress" },
      ],
      value: sort,
      onSelect: setSort,
    },
    stores: {
      options: [
        { value: "all", label: "All" },
        { value: "cloud", label: "Cloud" },
        { value: "local", label: "This PC" },
      ],
      value: store,
      onSelect: setStore,
    },
    refresh: { onRefresh: nothing, title: "Refresh from Cloud" },
    search: {
      value: query,
      onChange: setQuery,
      placeholder: "Search books...",
      onAdd: nothing,
      addTitle: "Add a book",
    },
  };
  // The second toolbar has nothing but a loading count and a spinning refresh, which shows that
  // the other parts can be missing. The 380px box only narrows the space; it is `compact` that
  // switches the layout. The stacked cards are 96px wide, so their covers use the 30px initial and
  // with it the compact title size. Their progress runs 0, 30, 60, 90, and the fourth also sets
  // its own title size.
  return (
    <>
      <Specimen name="ShelfToolbar" flow="column">
        <ShelfToolbar {...toolbar} />
        <ShelfToolbar countLoading refresh={{ onRefresh: nothing, title: "Refresh from Cloud", spinning: true }} />
        <div style={{ maxWidth: 380 }}>
          <ShelfToolbar {...toolbar} compact />
        </div>
      </Specimen>
      <Specimen name="Shelf" flow="column">
        <BookShelf instance="gallery-shelf">
          <ShelfGrid>
            {BOOKS.map((book, at) => (
              <Card key={book.title} at={at} />
            ))}
          </ShelfGrid>
        </BookShelf>
      </Specimen>
      <Specimen name="States and acts" flow="column">
        <ShelfGrid>
          <Card at={0} state="processing" />
          <Card at={2} state="error" />
          <Card at={6} acts={ACTS} />
          <Card at={8} acts={ACTS} hovered />
          <Card at={4} acts={{ vocab: ACTS.vocab }} hovered />
        </ShelfGrid>
      </Specimen>
      <Specimen name="Stacked">
        {BOOKS.slice(0, 4).map((book, at) => (
          <div key={book.title} style={{ width: 96 }}>
            <div style={{ height: 144 }}>
              <GeneratedCoverArt seed={makeCoverArt(book.title, { ghostSize: 30 })} title={book.title} paper={paper} />
            </div>
            <BookCardInfo
              stack
              titleSize={at === 3 ? 14 : undefined}
              title={book.title}
              onRename={nothing}
              author={book.author}
              progress={at * 30}
              state="ready"
              processingLabel=""
              errorLabel=""
              languageLabel=""
            />
          </div>
        ))}
      </Specimen>
      <Specimen name="While it loads, and when there is nothing" flow="column">
        <BookshelfLoading count={3} />
        <ShelfBlank
          title="“Donaudampfschifffahrt” — nothing on your shelf"
          body="Try a different title, author, or language."
        />
      </Specimen>
    </>
  );
}
