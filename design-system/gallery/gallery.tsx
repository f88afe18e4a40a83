/**
 * Every component in its states, for development only: /design-system/gallery/ on the development server.
 * `?section=NAME&paper=night` shows one section alone, the way the screenshots and the end-to-end tests want it.
 */
import { type ReactNode, StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { loadFonts } from "../foundations/loadFonts.ts";
import { type Paper, PaperContext } from "../foundations/PaperContext.ts";
import { PlatformContext } from "../foundations/PlatformContext.ts";
import "../styles/index.css";
import "./gallery.css";

/** What a `NAME.gallery.tsx` beside the components exports: its name is the section's. */
type SectionModule = { default: () => ReactNode };

const modules = import.meta.glob<SectionModule>("../*/*.gallery.tsx", { eager: true });
const sections = new Map(
  Object.entries(modules).map(([path, module]) => [path.replace(/^.*\/|\.gallery\.tsx$/g, ""), module.default]),
);

const query = new URLSearchParams(location.search);
const sectionName = query.get("section");
const paper: Paper = query.get("paper") === "night" ? "night" : "light";

function SectionPage({ name }: { name: string }) {
  const Section = sections.get(name);
  return (
    <div className="el-window gallery-window" data-paper={paper}>
      <main className="gallery-page">{Section ? <Section /> : <p>There is no section "{name}".</p>}</main>
    </div>
  );
}

/** All sections on both papers, at full and at compact width. */
function Overview() {
  return (
    <div className="gallery-overview">
      <h1>Corvane components</h1>
      {[...sections.keys()].map((name) => (
        <section key={name}>
          <h2>
            {name} <a href={`?section=${name}`}>light</a> <a href={`?section=${name}&paper=night`}>night</a>
          </h2>
          <div className="gallery-frames">
            {(["light", "night"] as const).flatMap((each) =>
              ["wide", "compact"].map((width) => (
                <iframe
                  key={each + width}
                  title={`${name}, ${each}, ${width}`}
                  loading="lazy"
                  src={`?section=${name}&paper=${each}`}
                />
              )),
            )}
          </div>
        </section>
      ))}
    </div>
  );
}

document.documentElement.dataset.theme = paper === "night" ? "dark" : "light";
await loadFonts("Corvane Größe Привет");
createRoot(document.getElementById("root")!).render(
  <StrictMode>
    <PlatformContext value="desktop">
      <PaperContext value={paper === "night" ? "night" : undefined}>
        {sectionName === null ? <Overview /> : <SectionPage name={sectionName} />}
      </PaperContext>
    </PlatformContext>
  </StrictMode>,
);
