import { useCompact } from "#design/foundations/sizeClass.ts";
import { SectionHeading } from "#design/pages/SectionHeading.tsx";

interface SectionHeaderProps {
  eyebrow: string;
  title: string;
  description: string;
}

/** The head of a section of the settings. The compact layout has no room for it. */
export function SectionHeader({ eyebrow, title, description }: SectionHeaderProps) {
  if (useCompact()) return null;
  return (
    <SectionHeading data-testid="section-header" scale="page" kicker={eyebrow} title={title} blurb={description} />
  );
}
