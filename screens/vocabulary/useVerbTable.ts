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
  const [hasEnded, setEnded] = useState(false);
  const isStored = stored !== undefined;
  const headword = baseForm || word;

  useEffect(() => {
    if (isStored) return;
    loadVerbTable(headword, language, useReaderStore.getState().targetLanguage)
      .then(setLoaded)
      .catch((error) => clientLogger.error("[useVerbTable] verb table load failed", error, { id, word }))
      .finally(() => setEnded(true));
  }, [isStored, id, word, headword, language]);

  const table = stored ?? loaded;
  return { table, loading: !table && !hasEnded };
}
