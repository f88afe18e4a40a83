import { useUiLocale } from "#core/base/locale/translate.ts";
import { POS_COLORS, type PosCategory, posLabel } from "#core/data/vocabulary/partsOfSpeech.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { SwatchLegend } from "#design/settings/SwatchLegend.tsx";
import { CONTENT_POS } from "#design/words/PosToken.tsx";
import "./analysis.css";

/** What the colours of a sentence mean; each can be switched off. */
export function PosLegend() {
  const isColoured = useReaderStore((state) => state.posHighlight !== null);
  return isColoured && <Legend />;
}

function Legend() {
  const enabled = useReaderStore((state) => state.posEnabledCategories);
  const toggle = useReaderStore((state) => state.togglePOSCategory);
  const loading = useReaderStore((state) => state.posHighlight?.tokens.length === 0);
  const language = useReaderStore((state) => state.book?.language || "de");
  const locale = useUiLocale();
  const items = (CONTENT_POS as readonly PosCategory[]).map((category) => {
    const { label, abbreviation } = posLabel(category, locale);
    return {
      id: category,
      label: posLabel(category, language).abbreviation,
      title: `${label} (${abbreviation})`,
      color: `var(${POS_COLORS[category]})`,
      enabled: enabled.has(category),
    };
  });
  return (
    <div className="el-pos-legend" data-testid="poslegend" aria-busy={loading}>
      <SwatchLegend items={items} onToggle={(category) => toggle(category as PosCategory)} />
    </div>
  );
}
