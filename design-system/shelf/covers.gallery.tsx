/*
 * Shows generated covers side by side for comparison by eye: first the sample books at full size,
 * then the variations. Each cover's art is made from its title during render, so the page looks
 * the same each time. The paper is read once from the context and handed down, since the cover
 * takes it as a prop.
 */
import { usePaper } from "../foundations/PaperContext.ts";
import { Specimen } from "../gallery/Specimen.tsx";
import { BOOKS, PHOTO, SAMPLES } from "../gallery/samples.ts";
import { makeCoverArt } from "./coverArt.ts";
import { GeneratedCoverArt } from "./GeneratedCoverArt.tsx";

export default function Covers() {
  const paper = usePaper();
  // The five coloured covers share one title, so their shapes and turn are equal and only the
  // colours differ; that is also why the colour is the key. An initial of 30px brings the compact
  // title size and the small flag. The last three repeat one title without type: plain, without
  // halftone, and under a photo.
  return (
    <>
      <Specimen name="GeneratedCoverArt">
        {BOOKS.map(({ title, author, lang }) => (
          <div key={title} className="gallery-cover" lang={lang}>
            <GeneratedCoverArt seed={makeCoverArt(title)} title={title} author={author} showType paper={paper} />
          </div>
        ))}
      </Specimen>
      <Specimen name="With a cover colour, small, without type, with a photo">
        {["#9a5b5b", "#b0913f", "#3a3a38", "#b07a83", "#2a4f6b"].map((color) => (
          <div key={color} className="gallery-cover">
            <GeneratedCoverArt
              seed={makeCoverArt(SAMPLES.fr, { color })}
              title={SAMPLES.fr}
              author="Marcel Proust"
              showType
              paper={paper}
            />
          </div>
        ))}
        {BOOKS.slice(0, 6).map(({ title }) => (
          <div key={title} className="gallery-cover" data-size="small">
            <GeneratedCoverArt seed={makeCoverArt(title, { ghostSize: 30 })} title={title} showType paper={paper} />
          </div>
        ))}
        <div className="gallery-cover">
          <GeneratedCoverArt seed={makeCoverArt(SAMPLES.ru)} title={SAMPLES.ru} paper={paper} />
        </div>
        <div className="gallery-cover">
          <GeneratedCoverArt seed={makeCoverArt(SAMPLES.ru)} title={SAMPLES.ru} showHalftone={false} paper={paper} />
        </div>
        <div className="gallery-cover">
          <GeneratedCoverArt seed={makeCoverArt(SAMPLES.ru)} title={SAMPLES.ru} src={PHOTO} paper={paper} />
        </div>
      </Specimen>
    </>
  );
}
