import { useEffect, useState } from "react";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { VerbTable, VocabularyEntry } from "#core/data/backend/records/vocabulary.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { loadVerbTable } from "#core/study/lookup/verbTables.ts";
import { soundVerbTable } from "#core/study/words/readVerbTable.ts";

/** How an entry is conjugated: as stored with it, else as the dictionary or the model says. */
export function useVerbTable({ id, word, baseForm, language, verbTable }: VocabularyEntry) {
  const stored = soundVerbTable(verbTable, language);
  const [loaded, setLoaded] = useState<VerbTable>();
  const [loading, setLoading] = useState(!stored);
  const isStored = stored !== undefined;
  const headword = baseForm || word;

  useEffect(() => {
    if (isStored) return;
    let isCurrent = true;
    setLoading(true);
    loadVerbTable(headword, language, useReaderStore.getState().targetLanguage)
      .then((table) => isCurrent && setLoaded(table))
      .catch((error) => clientLogger.error("[useVerbTable] verb table load failed", error, { id, word }))
      .finally(() => isCurrent && setLoading(false));
    return () => {
      isCurrent = false;
    };
  }, [isStored, id, word, headword, language]);

  return { table: stored ?? loaded, loading: loading && !stored && !loaded };
}
