import { readFileSync } from "node:fs";
import { join } from "node:path";
import { Hono } from "hono";
import type { CatalogBook, CatalogPage } from "#core/data/backend/records.ts";
import { stories } from "../catalog/stories.ts";
import { fold } from "../database.ts";
import type { Env } from "../Env.ts";
import { listQuery } from "../listQuery.ts";
import { refuse } from "../refuse.ts";

const TEXTS = join(import.meta.dirname, "../catalog");

const catalog = stories.map(({ id, title, author, deathYear, language }) => {
  const book: CatalogBook = {
    id,
    title,
    authors: [{ name: author, deathYear }],
    languages: [language],
    formats: { txt: `/api/v1/library/catalog-bytes?${new URLSearchParams({ id, format: "txt" })}` },
    source: "corvane",
    sourceId: id,
  };
  return { book, searched: fold(`${title} ${author}`) };
});

/** Books to begin with. The catalog is open to everyone; its books have no cover images, so the program draws them. */
export function libraryRoutes(): Hono<Env> {
  const routes = new Hono<Env>();

  routes.get("/books", (c) => {
    const { q, limit, offset } = listQuery(c);
    const words = q?.split(/\s+/) ?? [];
    const hits = catalog.filter(({ searched }) => words.every((word) => searched.includes(word)));
    const page: CatalogPage = {
      hits: hits.slice(offset, limit === -1 ? undefined : offset + limit).map(({ book }) => book),
      totalHits: hits.length,
    };
    return c.json(page);
  });

  routes.get("/library/catalog-bytes", (c) => {
    const story = stories.find(({ id }) => id === c.req.query("id"));
    if (!story || c.req.query("format") !== "txt") refuse(404);
    return c.body(readFileSync(join(TEXTS, story.file)), 200, { "Content-Type": "text/plain; charset=utf-8" });
  });

  routes.get("/library/catalog-cover", () => refuse(404));

  return routes;
}
