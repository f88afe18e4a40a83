/** Texts that break layouts: long words, wide characters, other scripts. */
export const SAMPLES = {
  de: "Donaudampfschifffahrtsgesellschaftskapitän",
  deLabel: "Benachrichtigungseinstellungen",
  zh: "红楼梦：满纸荒唐言，一把辛酸泪",
  ja: "吾輩は猫である。名前はまだ無い。",
  ko: "나의 라임 오렌지나무 이야기",
  ru: "Преступление и наказание",
  fr: "À la recherche du temps perdu",
} as const;

/**
 * The same texts paired with their language codes, for samples that go through several scripts in
 * turn. It is written out by hand, so a key added to SAMPLES doesn't show up here by itself;
 * deLabel is left out, and German appears once.
 */
export const SAMPLE_LIST: { lang: string; text: string }[] = [
  { lang: "de", text: SAMPLES.de },
  { lang: "zh", text: SAMPLES.zh },
  { lang: "ja", text: SAMPLES.ja },
  { lang: "ko", text: SAMPLES.ko },
  { lang: "ru", text: SAMPLES.ru },
  { lang: "fr", text: SAMPLES.fr },
];

/** A shelf that many readers could have. */
export const BOOKS: { title: string; author: string; lang: string }[] = [
  { title: "Die Verwandlung", author: "Franz Kafka", lang: "de" },
  { title: SAMPLES.fr, author: "Marcel Proust", lang: "fr" },
  { title: SAMPLES.ru, author: "Фёдор Достоевский", lang: "ru" },
  { title: "红楼梦", author: "曹雪芹", lang: "zh" },
  { title: "吾輩は猫である", author: "夏目漱石", lang: "ja" },
  { title: "운수 좋은 날", author: "현진건", lang: "ko" },
  { title: "Pride and Prejudice", author: "Jane Austen", lang: "en" },
  { title: "Il fu Mattia Pascal", author: "Luigi Pirandello", lang: "it" },
  { title: SAMPLES.de, author: "Friedrich von Hohenstaufen-Württemberg", lang: "de" },
  {
    title: "Die Leiden des jungen Werthers und andere Erzählungen aus der Zeit",
    author: "J. W. v. Goethe",
    lang: "de",
  },
  { title: "Dom Casmurro", author: "Machado de Assis", lang: "pt" },
  { title: "Max Havelaar", author: "Multatuli", lang: "nl" },
];

/**
 * A portrait picture of 60 by 90, carried in the address itself, so it needs no file. The # of
 * each colour must stay written as %23, since a bare one would begin the fragment and cut the
 * drawing off there. The single quotes inside let the text stand in a double-quoted string.
 */
export const PHOTO =
  "data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' width='60' height='90'%3E%3Crect width='60' height='90' fill='%23456'/%3E%3Ccircle cx='30' cy='38' r='16' fill='%23dca'/%3E%3C/svg%3E";
