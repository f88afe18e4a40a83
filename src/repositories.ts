import { HttpAuthRepository } from "#core/data/backend/AuthApi.ts";
import { HttpCatalogRepository } from "#core/data/backend/CatalogApi.ts";
import { HttpDictionaryRepository } from "#core/data/backend/DictionaryApi.ts";
import { HttpLibraryRepository } from "#core/data/backend/LibraryApi.ts";
import { HybridBookmarksRepository } from "#core/data/bookmarks/HybridBookmarksRepository.ts";
import { HybridBooksRepository } from "#core/data/books/HybridBooksRepository.ts";
import { HybridInkRepository } from "#core/data/ink/HybridInkRepository.ts";
import { HybridNotesRepository } from "#core/data/notes/HybridNotesRepository.ts";
import { HybridPreferencesRepository } from "#core/data/preferences/HybridPreferencesRepository.ts";
import type { Repositories } from "#core/data/repositories.ts";
import { HybridReviewRepository } from "#core/data/review/HybridReviewRepository.ts";
import { HybridVocabularyRepository } from "#core/data/vocabulary/HybridVocabularyRepository.ts";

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
