import { lazyProxy } from "#core/base/registry/lazyProxy.ts";
import type { HttpAuthRepository } from "./backend/AuthApi.ts";
import type { HttpCatalogRepository } from "./backend/CatalogApi.ts";
import type { HttpDictionaryRepository } from "./backend/DictionaryApi.ts";
import type { HttpLibraryRepository } from "./backend/LibraryApi.ts";
import type { HybridBookmarksRepository } from "./bookmarks/HybridBookmarksRepository.ts";
import type { HybridBooksRepository } from "./books/HybridBooksRepository.ts";
import type { HybridInkRepository } from "./ink/HybridInkRepository.ts";
import type { HybridNotesRepository } from "./notes/HybridNotesRepository.ts";
import type { HybridPreferencesRepository } from "./preferences/HybridPreferencesRepository.ts";
import type { HybridReviewRepository } from "./review/HybridReviewRepository.ts";
import type { HybridVocabularyRepository } from "./vocabulary/HybridVocabularyRepository.ts";

export interface Repositories {
  auth: typeof HttpAuthRepository;
  bookmarks: typeof HybridBookmarksRepository;
  books: typeof HybridBooksRepository;
  catalog: typeof HttpCatalogRepository;
  dictionary: typeof HttpDictionaryRepository;
  ink: typeof HybridInkRepository;
  library: typeof HttpLibraryRepository;
  notes: typeof HybridNotesRepository;
  preferences: typeof HybridPreferencesRepository;
  review: typeof HybridReviewRepository;
  vocabulary: typeof HybridVocabularyRepository;
}

let repositories: Partial<Repositories> = {};

/** Adds or replaces the given entries and keeps the others. */
export function setRepositories(map: Partial<Repositories>): void {
  repositories = { ...repositories, ...map };
}

function repository<Name extends keyof Repositories>(name: Name): Repositories[Name] {
  return lazyProxy(() => {
    const registered = repositories[name];
    if (!registered) throw new Error(`core: ${name}Repository not registered — call setRepositories at boot`);
    return registered as Repositories[Name];
  });
}

const auth = repository("auth");
const bookmarks = repository("bookmarks");
const books = repository("books");
const catalog = repository("catalog");
const dictionary = repository("dictionary");
const ink = repository("ink");
const library = repository("library");
const notes = repository("notes");
const preferences = repository("preferences");
const review = repository("review");
const vocabulary = repository("vocabulary");

export const getAuthRepository = () => auth;
export const getBookmarksRepository = () => bookmarks;
export const getBooksRepository = () => books;
export const getCatalogRepository = () => catalog;
export const getDictionaryRepository = () => dictionary;
export const getInkRepository = () => ink;
export const getLibraryRepository = () => library;
export const getNotesRepository = () => notes;
export const getPreferencesRepository = () => preferences;
export const getReviewRepository = () => review;
export const getVocabularyRepository = () => vocabulary;
