import { useState } from "react";
import { Specimen } from "../gallery/Specimen.tsx";
import { BOOKS, PHOTO, SAMPLES } from "../gallery/samples.ts";
import { bookCardColors } from "../shelf/coverArt.ts";
import {
  BookHero,
  BookHeroCover,
  BookHeroFields,
  type BookHeroFieldsProps,
  BookHeroInitial,
  BookHeroPhoto,
} from "./BookHero.tsx";
import { BookMetadataEditor } from "./BookMetadataEditor.tsx";
import { BookSettingsError, BookSettingsSkeleton } from "./BookSettingsStates.tsx";

const nothing = () => {};
const LANGUAGES = [
  { code: "de", label: "German" },
  { code: "zh", label: "Chinese" },
  { code: "ru", label: "Russian" },
];

function Hero({ at, photo }: { at: number; photo?: boolean }) {
  const book = BOOKS[at]!;
  const [title, setTitle] = useState(book.title);
  const [author, setAuthor] = useState(book.author);
  const [language, setLanguage] = useState(book.lang);
  const [from, to] = bookCardColors(book.title);
  const fields: BookHeroFieldsProps = {
    titleLabel: "Title",
    title: (
      <input
        className="book-hero-input book-hero-input-title"
        value={title}
        onChange={(event) => setTitle(event.target.value)}
      />
    ),
    authorLabel: "Author",
    author,
    onAuthorChange: (event) => setAuthor(event.target.value),
    onAuthorBlur: nothing,
    languageLabel: "Language",
    language,
    languages: LANGUAGES,
    onLanguageChange: (event) => setLanguage(event.target.value),
    hint: "Language decides which dictionary, POS model and font Corvane uses for this book. Changing it re-tags the text.",
  };
  const cover = (
    <BookHeroCover coverSlot={at + 1} from={from} to={to}>
      {photo ? <BookHeroPhoto src={PHOTO} /> : <BookHeroInitial letter={book.title.charAt(0)} />}
    </BookHeroCover>
  );
  return (
    <BookHero cover={cover}>
      <BookHeroFields {...fields} />
    </BookHero>
  );
}

export default function BookSettings() {
  const [values, setValues] = useState<Record<string, string>>({
    Title: SAMPLES.fr,
    Author: "",
    Language: "de",
    ISBN: "978000000000",
  });
  const bind = (label: string) => ({
    label,
    testId: `gallery-${label}`,
    value: values[label]!,
    onChange: (value: string) => setValues({ ...values, [label]: value }),
  });
  return (
    <>
      <Specimen name="BookHero" flow="column">
        <Hero at={0} />
        <Hero at={8} />
        <Hero at={3} photo />
      </Specimen>
      <Specimen name="BookMetadataEditor" flow="column">
        <BookMetadataEditor
          savedLabel="Saved"
          fields={[
            { ...bind("Title"), saved: true },
            { ...bind("Author"), placeholder: "Unknown author" },
            {
              ...bind("Language"),
              isSelect: true,
              options: LANGUAGES.map(({ code, label }) => ({ value: code, label })),
            },
            { ...bind("ISBN"), invalid: true, hint: "Invalid ISBN — please check the digits and try again" },
          ]}
        />
      </Specimen>
      <Specimen name="States" flow="column">
        <BookSettingsError message="Failed to save" />
        <BookSettingsSkeleton />
      </Specimen>
    </>
  );
}
