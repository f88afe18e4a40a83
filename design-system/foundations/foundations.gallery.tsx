/*
 * Shows the basic parts of the design system, from type and inks to buttons, placeholders and
 * textures, in the states they can take. Short lists of names drive the repeated samples, and each
 * name serves as both the value under test and its visible caption. Nothing on the page holds
 * state, so what is shown depends only on these lists and the shared samples.
 */
import { Specimen, Stage } from "../gallery/Specimen.tsx";
import { SAMPLE_LIST, SAMPLES } from "../gallery/samples.ts";
import { AvatarInitial } from "./AvatarInitial.tsx";
import { Badge } from "./Badge.tsx";
import { BrandStrip } from "./BrandStrip.tsx";
import { Button, type ButtonSize, type ButtonVariant } from "./Button.tsx";
import { Icon } from "./Icon.tsx";
import { IconSlot } from "./IconSlot.tsx";
import { iconUrlFor } from "./icons.ts";
import { Ornaments } from "./Ornaments.tsx";
import { ScrollArea } from "./ScrollArea.tsx";
import { Skeleton } from "./Skeleton.tsx";
import { WindowFrame } from "./WindowFrame.tsx";

/**
 * Given to buttons that should look as they do in use. The disabled and the busy one get it too
 * but don't call it: the browser holds back the first, and Button drops the handler of the second.
 */
const nothing = () => {};
/**
 * The variants that can be captioned with their own name. "glyph", "icon", "row-action" and
 * "speak" are shown further down with an aria-label, as they carry no text. The type rejects a
 * misspelt name but doesn't notice a missing one, so a new variant has to be added by hand.
 */
const VARIANTS: ButtonVariant[] = ["primary", "ink", "outline", "dashed", "text", "ghost"];
/**
 * Each size is drawn on the outline variant, so that only the size differs between neighbours.
 * "ink" and "icon-36" are not in this list.
 */
const SIZES: ButtonSize[] = ["xs", "sm", "md", "lg", "touch", "inline", "bare"];
/**
 * The same ids as in TEXTURES of appearance.ts, but a separate list: a texture added there doesn't
 * appear here by itself. Each id is written to data-tex.
 */
const TEXTURES = ["laid", "linen", "grain", "wove", "vellum"];
/**
 * Endings of custom properties: "muted" becomes var(--ink-muted). A name without such a property
 * raises no error; its line just takes the inherited colour.
 */
const INKS = ["title", "body", "muted", "meta", "error", "ok", "warn"];

/**
 * Besides plain samples it holds the cases that break most easily: a doubled German label in a box
 * 240 px wide, a link that takes the place of the button through asChild, and a scroll area of 220
 * by 90 px filled with all the sample texts. The row action sits in an element with data-row, the
 * row it belongs to. WindowFrame comes before the column with the screen, the order it is made
 * for.
 */
export default function Foundations() {
  return (
    <>
      <Specimen name="Type">
        <div style={{ maxWidth: 560 }}>
          <p style={{ font: "600 30px/1.15 var(--font-display-multi)", color: "var(--ink-title)" }}>
            A quiet page, <em style={{ fontWeight: 500 }}>exactly set</em>
          </p>
          <p style={{ margin: "8px 0" }}>
            The lamp was lit, the page lay open, and 1,234 words later nobody had noticed the rain. “Größe”, naïve,
            œuvre.
          </p>
          <p className="u-body-note">{SAMPLES.de}, then a line of plain explanation under it.</p>
          <p className="u-hint">Hint text, for what can be said quietly: 0123456789.</p>
          <p className="u-label">Label in capitals</p>
        </div>
        <ul>
          {SAMPLE_LIST.map(({ lang, text }) => (
            <li key={lang} lang={lang} style={{ font: "16px/1.5 var(--font-ui)" }}>
              {text}
            </li>
          ))}
        </ul>
        <ul>
          {INKS.map((ink) => (
            <li key={ink} style={{ color: `var(--ink-${ink})` }}>
              ink {ink}
            </li>
          ))}
        </ul>
      </Specimen>
      <Specimen name="Button: variants, disabled, busy">
        {VARIANTS.map((variant) => (
          <Button key={variant} variant={variant} onClick={nothing}>
            {variant}
          </Button>
        ))}
        <Button variant="outline" tone="danger">
          Delete
        </Button>
        <Button variant="primary" disabled onClick={nothing}>
          Disabled
        </Button>
        <Button variant="primary" busy onClick={nothing}>
          Saving
        </Button>
        <Button variant="outline" glyph iconUrl={iconUrlFor("refresh-cw")}>
          Try again
        </Button>
        <Button variant="outline" asChild>
          <a href="#library">The library</a>
        </Button>
      </Specimen>
      <Specimen name="Button: sizes">
        {SIZES.map((size) => (
          <Button key={size} variant="outline" size={size}>
            {size}
          </Button>
        ))}
      </Specimen>
      <Specimen name="Button: icons">
        <Button variant="glyph" aria-label="Settings">
          <Icon name="settings" />
        </Button>
        <Button variant="icon" aria-label="Close" iconUrl={iconUrlFor("x")} />
        <Button variant="speak" aria-label="Listen" />
        <Button variant="speak" aria-label="Listen" disabled />
        <Button variant="speak" size="lg" aria-label="Listen" />
        <span data-row="">
          Row action on hover <Button variant="row-action" aria-label="Delete" iconUrl={iconUrlFor("trash-2")} />
        </span>
      </Specimen>
      <Specimen name="Button: long labels, full width" flow="column">
        <div style={{ width: 240 }}>
          <Button variant="primary" block>
            {SAMPLES.deLabel} {SAMPLES.deLabel}
          </Button>
        </div>
        <Button variant="outline" block lang="zh">
          {SAMPLES.zh}
        </Button>
      </Specimen>
      <Specimen name="Badge, AvatarInitial, BrandStrip, Ornaments, IconSlot">
        <Badge>Beta</Badge>
        <Badge tone="full">Full</Badge>
        <Badge tone="partial">Partial</Badge>
        <Badge variant="solid">New</Badge>
        <AvatarInitial initial="M" />
        <AvatarInitial initial="Ж" variant="reader" />
        <BrandStrip onLogo={nothing} />
        <BrandStrip size="xs" showBeta={false} onLogo={nothing} />
        <Ornaments />
        <IconSlot size={20}>
          <Icon name="book-open" size={20} />
        </IconSlot>
      </Specimen>
      <Specimen name="Skeleton">
        <div style={{ display: "grid", gap: 10, width: 240 }}>
          <Skeleton />
          <Skeleton size="title" />
          <Skeleton size="meta" />
          <Skeleton size="line" />
          <Skeleton size="heading" />
        </div>
        <div style={{ width: 120 }}>
          <Skeleton size="card" />
        </div>
      </Specimen>
      <Specimen name="ScrollArea">
        <ScrollArea style={{ width: 220, height: 90 }}>
          {SAMPLE_LIST.map(({ lang, text }) => (
            <p key={lang} lang={lang}>
              {text}
            </p>
          ))}
        </ScrollArea>
      </Specimen>
      <Specimen name="Paper textures">
        {TEXTURES.map((texture) => (
          <div key={texture} className="specimen-tile" data-tex={texture}>
            {texture}
          </div>
        ))}
        <div
          className="specimen-tile"
          data-island=""
          style={{ background: "var(--brand-page)", color: "var(--ink-title)" }}
        >
          light island
        </div>
      </Specimen>
      <Specimen name="WindowFrame">
        <Stage height={300}>
          <div className="app-viewport">
            <WindowFrame />
            <div className="u-screen-slot u-app-column">
              <p style={{ padding: 20 }}>A screen</p>
            </div>
          </div>
        </Stage>
      </Specimen>
    </>
  );
}
