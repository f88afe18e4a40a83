import { strToU8 } from "fflate";
import { expect, test } from "vitest";
import { parseFile } from "./parseFile.ts";

const STORY = "<h1>La gallina</h1><p>Todo el día, sentados en el patio, estaban los cuatro hijos.</p>";
const TEXT = "La gallina\n\nTodo el día, sentados en el patio, estaban los cuatro hijos.";
const SHARE = '<ul class="entry-share-buttons"><li>Facebook</li></ul>';
const COMMENTS = '<section id="comments"><h2>2 comentarios</h2><article>¡Qué miedo!</article></section>';

test.each([
  [
    "an article with comments",
    "article",
    `<a class="skip-link">Saltar al contenido</a><div>Cuentos</div><article>${STORY}${SHARE}<article>Otro</article></article>${COMMENTS}`,
    `${TEXT}\n\nOtro`,
  ],
  [
    "blocks with names",
    "website",
    `<div class="page-with-sidebar category-social"><div class="widget">${STORY}</div>${SHARE}</div>${COMMENTS}`,
    TEXT,
  ],
  [
    "all in a block named after its sidebar",
    "article",
    `<div class="right-sidebar">${STORY}</div><p>©</p>`,
    `${TEXT}\n\n©`,
  ],
  [
    "the main part of an encyclopedia's",
    "website",
    `<p>Menú</p><main>${STORY.replace("</h1>", '<span class="mw-editsection">[editar]</span></h1>')}</main><p>Aviso legal</p>`,
    TEXT,
  ],
  ["an article that is only announced", "blog", `${STORY}<article><h1>Más</h1></article>`, `${TEXT}\n\nMás`],
  [
    "a story whose chapters are articles",
    "article",
    `<article>${STORY}</article><article>${STORY.replaceAll("h1", "h2")}</article>`,
    `${TEXT}\n\n${TEXT}`,
  ],
  ["a book", "Book", `${STORY}<aside>Nota</aside>`, `${TEXT}\n\nNota`],
])("a saved web page: %s", (_which, type, body, text) => {
  const page = `<html><head><meta property="og:type" content="${type}"></head><body>${body}</body></html>`;
  expect(parseFile("page.html", strToU8(page)).text).toBe(text);
});
