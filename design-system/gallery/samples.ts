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

export const SAMPLE_LIST: { lang: string; text: string }[] = [
  { lang: "de", text: SAMPLES.de },
  { lang: "zh", text: SAMPLES.zh },
  { lang: "ja", text: SAMPLES.ja },
  { lang: "ko", text: SAMPLES.ko },
  { lang: "ru", text: SAMPLES.ru },
  { lang: "fr", text: SAMPLES.fr },
];
