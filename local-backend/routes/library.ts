import { readFileSync } from "node:fs";
import { join } from "node:path";
import { Hono } from "hono";
import { fold } from "#core/data/backend/listing.ts";
import type { CatalogBook, CatalogPage } from "#core/data/backend/records/catalog.ts";
import { bookWithoutText, type CatalogEntry, type Story, stories } from "../catalog/stories.ts";
import type { Env } from "../Env.ts";
import { listQuery } from "../listQuery.ts";
import { refuse } from "../refuse.ts";

const FILES = join(import.meta.dirname, "../catalog");

const entries: (CatalogEntry & Partial<Story>)[] = [...stories, bookWithoutText];

const catalog = entries.map(({ id, title, author, deathYear, language, file, cover }) => {
  const book: CatalogBook = {
    id,
    title,
    authors: [{ name: author, deathYear }],
    languages: [language],
    formats: {
      ...(file && { txt: `/api/v1/library/catalog-bytes?${new URLSearchParams({ id, format: "txt" })}` }),
      ...(cover && { cover: `/api/v1/library/catalog-cover?${new URLSearchParams({ id })}` }),
    },
    source: "corvane",
    sourceId: id,
  };
  return { book, searched: fold(`${title} ${author}`) };
});

/** Books to begin with, open to everyone. Most have no cover image, so the program draws them one. */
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
    return c.body(readFileSync(join(FILES, story.file)), 200, { "Content-Type": "text/plain; charset=utf-8" });
  });

  routes.get("/library/catalog-cover", (c) => {
    const story = stories.find(({ id }) => id === c.req.query("id"));
    if (!story?.cover) refuse(404);
    return c.body(readFileSync(join(FILES, story.cover)), 200, {
      "Content-Type": "image/jpeg",
      "Cross-Origin-Resource-Policy": "cross-origin",
    });
  });

  return routes;
}
