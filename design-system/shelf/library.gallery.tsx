/*
 * Shows the library card in its states within a real grid, followed by the grid's own
 * placeholders. The position of a book in the samples decides its state, so the order of the
 * samples matters here.
 */
import { usePaper } from "../foundations/PaperContext.ts";
import { Specimen } from "../gallery/Specimen.tsx";
import { BOOKS } from "../gallery/samples.ts";
import { CardGrid } from "./CardGrid.tsx";
import { makeCoverArt } from "./coverArt.ts";
import { GeneratedCoverArt } from "./GeneratedCoverArt.tsx";
import { LibraryAddBtn, LibraryCard, LibraryRibbon } from "./LibraryCard.tsx";

/**
 * Fills the required callback; the add buttons here change nothing.
 */
const nothing = () => {};

export default function Library() {
  const paper = usePaper();
  // The second book is owned: it has the ribbon, and its button is disabled. The third is busy
  // being added, and the others can be added. The extra card at the end is loading, so its blank
  // id, cover and title are never drawn.
  return (
    <>
      <Specimen name="CardGrid of LibraryCards" flow="column">
        <CardGrid variant="discover" testId="gallery-library">
          {BOOKS.map(({ title, author, lang }, at) => (
            <LibraryCard
              key={title}
              catalogId={String(at)}
              cover={
                <>
                  <GeneratedCoverArt seed={makeCoverArt(title)} title={title} author={author} showType paper={paper} />
                  {at === 1 && <LibraryRibbon />}
                </>
              }
              title={title}
              author={author}
              meta={`${lang.toUpperCase()} · 1924`}
              owned={at === 1}
              action={
                <LibraryAddBtn
                  label={at === 1 ? "On your shelf" : at === 2 ? "Adding…" : "Add"}
                  busy={at === 2}
                  disabled={at === 1}
                  onAdd={nothing}
                />
              }
            />
          ))}
          <LibraryCard loading catalogId="" cover={null} title="" />
        </CardGrid>
      </Specimen>
      <Specimen name="Placeholders" flow="column">
        <CardGrid variant="discover" count={5} />
        <CardGrid variant="vocab" count={3} note="Type to search." />
      </Specimen>
    </>
  );
}
