/*
 * Draws placeholder blocks in the shape of a settings page while there is nothing to show yet. An
 * optional head comes first, then one block per entry of `fields`, in order.
 */
import { cssVars } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";
import { Skeleton } from "../foundations/Skeleton.tsx";

export interface SkeletonField {
  /** Height of the block in px. */
  h: number;
  rule?: boolean;
  /**
   * Drops the short line above the block; when left out, that line is drawn.
   */
  label?: "none";
}

/**
 * Used when the caller gives no fields: three labelled blocks of 44, 120 and 200 px. An empty
 * array is not replaced by it and draws no blocks.
 */
const DEFAULT_FIELDS: SkeletonField[] = [{ h: 44 }, { h: 120 }, { h: 200 }];

export function SettingsSkeleton({
  head = true,
  fields = DEFAULT_FIELDS,
}: {
  head?: boolean;
  fields?: SkeletonField[];
}) {
  return (
    <div data-testid="settings-skeleton" className="settings-skeleton" data-paper={usePaper()}>
      {head && (
        <div className="settings-skeleton-head">
          <Skeleton size="title" />
          <Skeleton size="meta" />
        </div>
      )}
      {fields.map(({ h, rule, label }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: placeholders are nothing but their place
        <div key={index} className="settings-skeleton-field" data-label={label}>
          {rule && <span className="settings-skeleton-rule" />}
          {label !== "none" && (
            <div className="settings-skeleton-label">
              <Skeleton size="meta" />
            </div>
          )}
          <Skeleton className="settings-skeleton-block" style={cssVars({ "--sk-h": `${h}px` })} />
        </div>
      ))}
    </div>
  );
}
