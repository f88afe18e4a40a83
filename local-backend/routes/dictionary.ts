import { Hono } from "hono";
import type { DictionaryEntry } from "#core/data/backend/records/vocabulary.ts";
import { starterMeanings, starterWord } from "../catalog/starterWord.ts";
import type { Db } from "../database.ts";
import type { SignedInEnv } from "../Env.ts";
import { LONG_TEXT, readBody } from "../requestBody.ts";

type Key = [word: string, language: string, targetLang: string];

/** What words mean, shared by everyone: an entry says nothing about who looked the word up. */
export function dictionaryRoutes(db: Db): Hono<SignedInEnv> {
  const routes = new Hono<SignedInEnv>();
  const find = db.prepare<Key, Omit<DictionaryEntry, "nounInfo" | "forms"> & { nounInfo: string; forms: string }>(
    `SELECT word, pos, pos_category AS posCategory, base_form AS baseForm, meaning, noun_info AS nounInfo, forms
     FROM dictionary WHERE word = ? AND language = ? AND target_lang = ?`,
  );
  const put = db.prepare(
    `INSERT INTO dictionary (word, language, target_lang, pos, pos_category, base_form, meaning, noun_info)
     VALUES (@word, @language, @targetLang, @pos, @posCategory, @baseForm, @meaning, @nounInfo)
     ON CONFLICT (word, language, target_lang) DO UPDATE SET pos = @pos, pos_category = @posCategory,
       base_form = @baseForm, meaning = @meaning, noun_info = @nounInfo`,
  );
  const setForms = db.prepare("UPDATE dictionary SET forms = ? WHERE word = ? AND language = ? AND target_lang = ?");

  db.transaction(() => {
    const { word, language, nounInfo, forms, ...entry } = starterWord;
    for (const [targetLang, meaning] of Object.entries(starterMeanings)) {
      if (find.get(word, language, targetLang)) continue;
      put.run({ ...entry, word, language, targetLang, meaning, nounInfo: JSON.stringify(nounInfo) });
      setForms.run(JSON.stringify(forms), word, language, targetLang);
    }
  })();

  routes.get("/entries", (c) => {
    const { word = "", language = "", targetLang = "" } = c.req.query();
    const row = find.get(word, language, targetLang);
    const entry = row && { ...row, nounInfo: JSON.parse(row.nounInfo), forms: JSON.parse(row.forms) };
    return c.json({ entry: entry ?? null });
  });

  routes.post("/entries", async (c) => {
    const body = await readBody(c);
    put.run({
      word: body.text("word"),
      language: body.text("language", 20),
      targetLang: body.text("targetLang", 20),
      pos: body.optionalText("pos"),
      posCategory: body.optionalText("posCategory"),
      baseForm: body.optionalText("baseForm"),
      meaning: body.text("meaning", LONG_TEXT),
      nounInfo: body.json("nounInfo"),
    });
    return c.body(null, 204);
  });

  routes.patch("/entries/forms", async (c) => {
    const body = await readBody(c);
    const key: Key = [body.text("word"), body.text("language", 20), body.text("targetLang", 20)];
    const known: string[] = JSON.parse(find.get(...key)?.forms ?? "[]");
    const added: string[] = JSON.parse(body.json("forms") ?? "[]");
    setForms.run(JSON.stringify([...new Set([...known, ...added])]), ...key);
    return c.body(null, 204);
  });

  return routes;
}
