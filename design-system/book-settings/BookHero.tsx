import type { ChangeEvent, ReactNode } from "react";
import { Icon } from "../foundations/Icon.tsx";
import { cssVars, mergeClassNames } from "../foundations/markup.ts";
import { useCompactAttr } from "../foundations/sizeClass.ts";

/** The head of a book's settings: its cover beside title, author and language. */
export function BookHero({ cover, children }: { cover: ReactNode; children?: ReactNode }) {
  return (
    <div
      data-testid="book-hero"
      data-instance="book-settings-hero"
      className="book-hero"
      data-compact={useCompactAttr()}
    >
      {cover}
      {children}
    </div>
  );
}

export interface BookHeroCoverProps {
  /** Which set of colours the cover has, from 1 to 8. */
  coverSlot: number;
  /** The two ends of the gradient. */
  from: string;
  to: string;
  /** A `BookHeroPhoto` or a `BookHeroInitial`. */
  children?: ReactNode;
}

export function BookHeroCover({ coverSlot, from, to, children }: BookHeroCoverProps) {
  return (
    <div
      data-testid="book-settings-hero-cover"
      className="book-hero-cover"
      data-cover={coverSlot}
      style={cssVars({ "--bh-from": from, "--bh-to": to })}
    >
      {children}
    </div>
  );
}

/** Once the photo failed to load, the caller shows the initial. */
export function BookHeroPhoto({ src, onError }: { src: string; onError?: () => void }) {
  return <img data-testid="book-hero-photo" className="book-hero-photo" src={src} alt="" onError={onError} />;
}

export function BookHeroInitial({ letter }: { letter: string }) {
  return (
    <span className="book-hero-initial" aria-hidden="true">
      {letter}
    </span>
  );
}

export interface BookHeroFieldProps {
  label: string;
  variant?: "grow" | "lang";
  /** One control, which the label names. */
  children?: ReactNode;
}

export function BookHeroField({ label, variant, children }: BookHeroFieldProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control comes as a child
    <label className={mergeClassNames("book-hero-field", variant && `book-hero-field-${variant}`)}>
      <span className="book-hero-label">{label}</span>
      {children}
    </label>
  );
}

export interface BookHeroFieldsProps {
  titleLabel: string;
  /** The caller's title input, of the classes `book-hero-input book-hero-input-title`. */
  title: ReactNode;
  authorLabel: string;
  author: string;
  onAuthorChange: (event: ChangeEvent<HTMLInputElement>) => void;
  onAuthorBlur: () => void;
  languageLabel: string;
  language: string;
  languages: readonly { code: string; label: string }[];
  onLanguageChange: (event: ChangeEvent<HTMLSelectElement>) => void;
  hint?: string;
}

export function BookHeroFields({
  titleLabel,
  title,
  authorLabel,
  author,
  onAuthorChange,
  onAuthorBlur,
  languageLabel,
  language,
  languages,
  onLanguageChange,
  hint,
}: BookHeroFieldsProps) {
  return (
    <div className="book-hero-fields">
      <BookHeroField label={titleLabel}>{title}</BookHeroField>
      <div className="book-hero-row">
        <BookHeroField label={authorLabel} variant="grow">
          <input
            type="text"
            data-testid="book-settings-hero-author-input"
            className="book-hero-input"
            value={author}
            onChange={onAuthorChange}
            onBlur={onAuthorBlur}
          />
        </BookHeroField>
        <BookHeroField label={languageLabel} variant="lang">
          <span className="book-hero-select">
            <select
              data-testid="book-settings-hero-language"
              className="book-hero-input"
              value={language}
              onChange={onLanguageChange}
            >
              {languages.map(({ code, label }) => (
                <option key={code} value={code}>
                  {label}
                </option>
              ))}
            </select>
            <Icon name="chevron-down" size={14} />
          </span>
        </BookHeroField>
      </div>
      {hint && <p className="book-hero-hint">{hint}</p>}
    </div>
  );
}
