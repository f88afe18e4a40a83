/** The same small story in several languages, for books that are made up in tests. */
export const LANGUAGES = {
  English: [
    "The ferry came in late, and nobody stood on the quay but an old man with a lamp.",
    "He had waited there since the afternoon.",
    "“Who are you looking for?” asked the captain, when he had tied up his boat and seen to the ropes.",
    "Nobody answered.",
    "Then the rain began, first on the water and on the roofs behind it, and soon upon the lamp.",
  ],
  German: [
    "Die Fähre kam spät, und auf dem Kai stand niemand als ein alter Mann mit einer Lampe und einem Hund.",
    "Er hatte dort seit dem Nachmittag gewartet.",
    "»Wen suchen Sie?«, fragte der Kapitän, als er sein Boot festgemacht und nach den Tauen gesehen hatte.",
    "Niemand antwortete.",
    "Dann begann der Regen, erst auf dem Wasser und auf den Dächern dahinter, und bald auf der Lampe.",
  ],
  French: [
    "Le bac arriva tard, et il n’y avait sur le quai personne qu’un vieil homme avec une lampe et un chien.",
    "Il attendait là depuis l’après-midi.",
    "« Qui cherchez-vous ? » demanda le capitaine, quand il eut attaché son bateau et regardé les cordes.",
    "Personne ne répondit.",
    "Puis la pluie se mit à tomber, d’abord sur l’eau et sur les toits derrière elle, et bientôt sur la lampe.",
  ],
  Russian: [
    "Паром пришёл поздно, и на причале не было никого, кроме старика с лампой и старой собаки у его ног.",
    "Он ждал там с самого полудня.",
    "«Кого вы ищете?» — спросил капитан, когда привязал свою лодку и посмотрел, хорошо ли лежат канаты.",
    "Никто не ответил.",
    "Потом начался дождь, сначала на воде и на крышах за ней, а вскоре он пошёл и над лампой старика.",
  ],
};

export const WITHOUT_BLANKS = {
  Chinese: [
    "渡船来晚了，码头上没有别人，只有一个提着灯的老人站在雨里，看着每一张从他身边经过的脸。",
    "船长问：“你在等谁？”老人没有回答。",
    "过了一会儿，对岸的灯一盏一盏地亮了起来，照在黑色的水面上，像是有人在那边等他回家……",
  ],
  Japanese: [
    "渡し船は遅れて着き、波止場にはランプを持った老人のほかに誰もいなかった。",
    "老人は昼からそこで待っていたのである。",
    "「誰を待っているのですか」と船長は聞いた。",
    "やがて雨が降り出した。",
    "はじめは水の上に、それから屋根の上に、そしてとうとうランプの上に。",
  ],
};

/** More than 10,000 letters, in paragraphs of different length. */
export const paragraphsOf = (sentences: readonly string[], blank: string) =>
  Array.from({ length: 90 }, (_, at) =>
    Array.from({ length: 1 + (at % 4) }, (_, next) => sentences[(at * 2 + next) % sentences.length]).join(blank),
  );

export function wrapped(paragraph: string, width: number): string[] {
  const lines = [""];
  for (const word of paragraph.split(" ")) {
    const line = lines.at(-1) ?? "";
    if (line === "" || line.length + 1 + word.length <= width) lines[lines.length - 1] = `${line} ${word}`.trim();
    else lines.push(word);
  }
  return lines;
}
