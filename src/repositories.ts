import { HttpCatalogRepository } from "#core/backend/HttpCatalogRepository.ts";
import { HttpDictionaryRepository } from "#core/backend/HttpDictionaryRepository.ts";
import { HttpLibraryRepository } from "#core/backend/HttpLibraryRepository.ts";
import { HybridBookmarksRepository } from "#core/bookmarks/HybridBookmarksRepository.ts";
import { HybridBooksRepository } from "#core/books/HybridBooksRepository.ts";
import { HybridInkRepository } from "#core/ink/HybridInkRepository.ts";
import { HybridNotesRepository } from "#core/notes/HybridNotesRepository.ts";
import { HybridPreferencesRepository } from "#core/preferences/HybridPreferencesRepository.ts";
import type { Repositories } from "#core/registry/repositories.ts";
import { HybridReviewRepository } from "#core/review/HybridReviewRepository.ts";
import { HttpAuthRepository } from "#core/session/HttpAuthRepository.ts";
import { HybridVocabularyRepository } from "#core/vocabulary/HybridVocabularyRepository.ts";

/** Everything that has a copy in the local mirror is read and written through its hybrid repository. */
export const desktopRepositories: Repositories = {
  auth: HttpAuthRepository,
  catalog: HttpCatalogRepository,
  dictionary: HttpDictionaryRepository,
  bookmarks: HybridBookmarksRepository,
  notes: HybridNotesRepository,
  ink: HybridInkRepository,
  vocabulary: HybridVocabularyRepository,
  books: HybridBooksRepository,
  preferences: HybridPreferencesRepository,
  review: HybridReviewRepository,
  library: HttpLibraryRepository,
};
