import { expect, test } from "vitest";
import { startProgram } from "./driver.ts";

test("a language picked before signing in is spoken at once and after a restart; an unknown one is ignored", async () => {
  const program = await startProgram();
  const shown = () =>
    program.page.evaluate(() => ({
      lang: document.documentElement.lang,
      title: document.title,
      button: document.querySelector("[type=submit]")?.textContent,
    }));
  /** Which catalogs were read. Each language has two files, one of either catalog. */
  const catalogsRead = () =>
    program.page.evaluate(() =>
      performance
        .getEntriesByType("resource")
        .map(({ name }) => /\/(en|zh|zh-HK|ja|ko|de|fr|es|pt|nl|it|ru)-[^/]+\.js$/.exec(name)?.[1])
        .filter(Boolean),
    );
  const english = { lang: "en", title: "Corvane — Read books in any language", button: "Sign in" };
  const french = {
    lang: "fr",
    title: "Corvane — Lisez des livres dans n'importe quelle langue",
    button: "Se connecter",
  };
  await expect.poll(shown).toEqual(english);

  await program.click("locale-switcher-trigger");
  await program.click("locale-option-fr");
  await expect.poll(shown).toEqual(french);
  await program.restart();
  await expect.poll(shown).toEqual(french);
  expect(await catalogsRead()).toEqual(["fr", "fr"]);

  await program.page.evaluate(() => localStorage.setItem("corvane-ui-locale", "tlh"));
  await program.restart();
  await expect.poll(shown).toEqual(english);
});
