import { PreferencesApi } from "../backend/PreferencesApi.ts";
import type { BookOverrides, ReadingPreferences } from "../backend/records/preferences.ts";
import { LOCAL_USER_ID, watchSession } from "../mirror/owner.ts";
import { unlessGone } from "../outbox/failures.ts";
import { editedFields, mergeEdits } from "../outbox/mergeEdits.ts";
import type { QueuedWrite } from "../outbox/QueuedWrite.ts";
import { loadSqliteHost } from "../sqlite/loadSqliteHost.ts";

/** Preferences that wait to be sent. With `edited`, only these fields were changed. */
interface PrefsWrite<Prefs> {
  prefs: Prefs;
  edited?: string[];
  /** What the account had when this was sent first. */
  before?: Prefs;
}

interface BookWrite {
  bookId: string;
}

const putReadingPrefs: QueuedWrite<PrefsWrite<ReadingPreferences>> = {
  domain: "preferences",
  op: "putReadingPrefs",
  table: "hybrid_reading_prefs",
  rowId: () => LOCAL_USER_ID,
  async send(write, keep) {
    const checkSession = watchSession();
    const current = write.edited ? (await PreferencesApi.getReadingPrefs()).prefs : write.prefs;
    if (!write.before) await keep({ before: current });
    checkSession();
    await PreferencesApi.putReadingPrefs(mergePrefs(current, write));
  },
};

const ofBook = { domain: "preferences", table: "hybrid_book_settings", rowId: ({ bookId }: BookWrite) => bookId };

const putBookSettings: QueuedWrite<BookWrite & PrefsWrite<BookOverrides>> = {
  ...ofBook,
  op: "putBookSettings",
  async send({ bookId, ...write }, keep) {
    const checkSession = watchSession();
    const current = write.edited ? (await PreferencesApi.getBookSettings(bookId)).prefs : write.prefs;
    if (!write.before) await keep({ before: current });
    checkSession();
    await PreferencesApi.putBookSettings(bookId, mergePrefs(current, write));
  },
};

const deleteBookSettings: QueuedWrite<BookWrite & Pick<PrefsWrite<BookOverrides>, "before">> = {
  ...ofBook,
  op: "deleteBookSettings",
  async send({ bookId, before }, keep) {
    const checkSession = watchSession();
    await unlessGone(async () => {
      const { prefs } = await PreferencesApi.getBookSettings(bookId);
      if (!before) await keep({ before: prefs });
      checkSession();
      // What was chosen since the first try is somebody else's.
      if (editedFields(before ?? prefs, prefs).length === 0) await PreferencesApi.deleteBookSettings(bookId);
    });
    const host = await loadSqliteHost();
    // Settings that were made since then aren't marked as deleted, and have a write of their own.
    await host.run("DELETE FROM hybrid_book_settings WHERE user_id = ? AND book_id = ? AND deleted = 1", [
      LOCAL_USER_ID,
      bookId,
    ]);
  },
};

/** Leaves alone what has changed in the account since the first try: that was the try itself, or somebody after it. */
function mergePrefs<Prefs extends object>(
  current: Prefs,
  { prefs, edited, before = current }: PrefsWrite<Prefs>,
): Prefs {
  const settled: string[] = editedFields(before, current);
  return mergeEdits(
    current,
    prefs,
    edited?.filter((field) => !settled.includes(field)),
  );
}

export const preferenceWrites = { putReadingPrefs, putBookSettings, deleteBookSettings };
