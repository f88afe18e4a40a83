/*
 * Supplies the building blocks of a management page: a column for the whole, sections within it,
 * and lists of rows with texts and actions. The parts share no state or context and are joined
 * only by nesting, so a caller can leave out or repeat what it likes. Most do no more than fix an
 * element and its class; the section, the row actions and the button also make a choice from their
 * props.
 */
import type { ComponentProps, ReactNode } from "react";
import { Button, type ButtonVariant } from "../foundations/Button.tsx";
import { flagAttr } from "../foundations/markup.ts";
import { SettingsSkeleton, type SkeletonField } from "../settings/SettingsSkeleton.tsx";
import { PageColumn } from "./PageShell.tsx";

/** The frame of a page on which something is looked after: sections with lists of rows. */
export function ManagePage({ testId, children }: { testId?: string; children?: ReactNode }) {
  return (
    <div data-testid="manage-page" className="u-contents">
      <PageColumn className="manage-column">
        <div data-testid={testId} className="manage-page">
          {children}
        </div>
      </PageColumn>
    </div>
  );
}

/**
 * The page's h1, above the h2 of the section headings; one per page keeps the outline in order.
 */
export function ManagePageTitle({ children }: { children?: ReactNode }) {
  return <h1 className="manage-title">{children}</h1>;
}

export interface ManageSectionProps {
  testId?: string;
  /** Draws a rule above the section. */
  divided?: boolean;
  /**
   * While true, the children aren't rendered at all. Components inside are unmounted and lose
   * their local state, so anything that must outlast a reload belongs above the section.
   */
  loading?: boolean;
  /** What stands in the children's place while they load. */
  skeletonFields?: SkeletonField[];
  children?: ReactNode;
}

export function ManageSection({ testId, divided, loading, skeletonFields, children }: ManageSectionProps) {
  return (
    <section data-testid={testId} className="manage-section" data-divided={flagAttr(divided)}>
      {loading ? <SettingsSkeleton head={false} fields={skeletonFields} /> : children}
    </section>
  );
}

export function ManageSectionHeading({ children }: { children?: ReactNode }) {
  return <h2 className="u-title">{children}</h2>;
}

export function ManageList({ children }: { children?: ReactNode }) {
  return <div className="manage-list">{children}</div>;
}

interface ManagePartProps {
  testId?: string;
  children?: ReactNode;
}

export function ManageRow({ testId, children }: ManagePartProps) {
  return (
    <div data-testid={testId} className="manage-row">
      {children}
    </div>
  );
}

/**
 * Only a gap of 3 has an effect; 2 or 4 leaves the attribute off, just like no gap.
 */
export function ManageRowActions({ gap, children }: { gap?: number; children?: ReactNode }) {
  return (
    <div className="manage-row-actions" data-gap={gap === 3 ? "3" : undefined}>
      {children}
    </div>
  );
}

/**
 * Size and type are fixed by the button, and its content comes from label, so the three are barred
 * from the props.
 */
export interface ManageButtonProps extends Omit<ComponentProps<typeof Button>, "size" | "type" | "children"> {
  label: string;
  variant?: ButtonVariant;
}

/**
 * Ghost unless told otherwise. Other props, such as a click handler, go on to Button unchanged.
 */
export function ManageButton({ label, variant = "ghost", ...rest }: ManageButtonProps) {
  return (
    <Button type="button" size="sm" variant={variant} {...rest}>
      {label}
    </Button>
  );
}

export function ManageMeta({ testId, children }: ManagePartProps) {
  return (
    <span data-testid={testId} className="manage-meta">
      {children}
    </span>
  );
}

/**
 * The status role makes it a polite live region, so screen readers can announce a changed text
 * without moving the focus.
 */
export function ManageWarning({ testId, children }: ManagePartProps) {
  return (
    <p data-testid={testId} className="manage-warning" role="status">
      {children}
    </p>
  );
}

export function ManageHint({ children }: { children?: ReactNode }) {
  return <p className="u-body-note">{children}</p>;
}

export function ManageFootnote({ testId, children }: ManagePartProps) {
  return (
    <p data-testid={testId} className="u-hint">
      {children}
    </p>
  );
}
