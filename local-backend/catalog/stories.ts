export interface CatalogEntry {
  id: string;
  title: string;
  author: string;
  deathYear?: number;
  language: string;
  cover?: string;
}

export interface Story extends CatalogEntry {
  file: string;
}

/** The stories, which were written for this catalog. The guided tour opens the first one and knows it by its id. */
export const stories: readonly Story[] = [
  {
    id: "gutenberg_22367",
    file: "die-verwandlung.txt",
    cover: "die-verwandlung.jpg",
    title: "Die Verwandlung",
    author: "Franz Kafka",
    deathYear: 1924,
    language: "de",
  },
  ...(
    [
      ["en", "the-last-ferry", "The Last Ferry"],
      ["de", "das-haus-am-deich", "Das Haus am Deich"],
      ["fr", "le-jardin-den-face", "Le Jardin d’en face"],
      ["es", "la-panaderia-de-medianoche", "La panadería de medianoche"],
      ["it", "lorologio-di-bruna", "L’orologio di Bruna"],
      ["pt", "o-homem-que-guardava-o-vento", "O homem que guardava o vento"],
      ["nl", "de-brug-van-sies", "De brug van Sies"],
      ["ru", "pismo-bez-adresa", "Письмо без адреса"],
      ["ja", "shuten-no-toshokan", "終点の図書館"],
      ["ko", "halmeoniui-radio", "할머니의 라디오"],
      ["zh", "jie-san", "借伞"],
    ] as const
  ).map(([language, name, title]) => ({
    id: `corvane_${name}`,
    file: `${name}.txt`,
    title,
    author: "Corvane",
    language,
  })),
];

/** A book whose text can't be downloaded. Every catalog has some. */
export const bookWithoutText: CatalogEntry = {
  id: "corvane_the-silent-shelf",
  title: "The Silent Shelf",
  author: "Corvane",
  language: "en",
};
