/*
 * Builds the vocabulary of events as a side effect of being imported: each `reg` call adds a name
 * to the registry and returns the object that stands for it. A name used twice throws during the
 * import, so whatever imports the module fails to load. Callers must pass these very objects,
 * because `analyticsRegistry.has` compares by identity. `analytics.ts` takes `AuthReady` from
 * here, so importing the service back would create a cycle; the registry is the only import
 * needed.
 */
import { reg } from "./analyticsRegistry.ts";

// Sign-in, registration, recovery, guest mode and the session
export const AuthReady = reg("auth-ready");
export const Login = reg("login");
/**
 * The registry knows no link between a type and its "blocked" or "fail" relatives. They are
 * separate entries, and the code that tracks them has to choose the right one.
 */
export const LoginBlocked = reg("login-blocked");
export const LoginFail = reg("login-fail");
export const SignupStart = reg("signup-start");
export const SignupBlocked = reg("signup-blocked");
export const SignupFail = reg("signup-fail");
export const OtpSent = reg("otp-sent");
export const OtpFail = reg("otp-fail");
export const OtpResendFail = reg("otp-resend-fail");
export const OtpAbandon = reg("otp-abandon");
export const SignupComplete = reg("signup-complete");
export const ResetRequest = reg("reset-request");
export const ResetRequestFail = reg("reset-request-fail");
export const ResetSubmit = reg("reset-submit");
export const ResetSubmitFail = reg("reset-submit-fail");
export const AuthView = reg("auth-view");
export const OauthStart = reg("oauth-start");
export const GuestDialogView = reg("guest-dialog-view");
export const GuestDialogChoose = reg("guest-dialog-choose");
export const GuestStart = reg("guest-start");
export const GuestStartFail = reg("guest-start-fail");
export const Logout = reg("logout");
export const SessionExpired = reg("session-expired");

// Guided tour
export const TourStart = reg("product-tour-start");
/**
 * The tour's names begin with `product-`, which the constants leave out. The tracker receives the
 * string, so renaming a constant changes nothing there, while a changed string counts as a
 * different event.
 */
export const TourStepView = reg("product-tour-step-view");
export const TourSkip = reg("product-tour-skip");
export const TourComplete = reg("product-tour-complete");

// Shelf, book management and library catalog
export const ShelfView = reg("shelf-view");
export const AddBookClick = reg("add-book-click");
export const BookDelete = reg("book-delete");
export const BookDeleteFail = reg("book-delete-fail");
export const BookRename = reg("book-rename");
export const BookRenameFail = reg("book-rename-fail");
export const BookMetaEdit = reg("book-meta-edit");
export const BookMetaEditFail = reg("book-meta-edit-fail");
export const BookLanguageChange = reg("book-language-change");
export const CatalogSearch = reg("catalog-search");
export const CatalogSearchFail = reg("catalog-search-fail");

// Upload
export const UploadDialogView = reg("upload-dialog-view");
export const UploadDialogAbandon = reg("upload-dialog-abandon");
export const UploadStart = reg("upload-start");
export const UploadSuccess = reg("upload-success");
export const UploadBlocked = reg("upload-blocked");
export const UploadFail = reg("upload-fail");

// Reading, word study in the reader, chapters, book chat and search
export const BookOpen = reg("book-open");
export const WordLookup = reg("word-lookup");
export const WordLookupBlocked = reg("word-lookup-blocked");
export const WordLookupFail = reg("word-lookup-fail");
export const WordMark = reg("word-mark");
export const WordMarkFail = reg("word-mark-fail");
export const WordUnmark = reg("word-unmark");
export const WordUnmarkFail = reg("word-unmark-fail");
/**
 * Carries whether the word was marked and, in `dwell_ms`, how long the card was open, such as
 * 95,000 for 95 seconds.
 */
export const WordCardDismiss = reg("word-card-dismiss");
/**
 * Sent when reading passes 10, 25, 50, 75 or 100 percent, with that mark in `pct` and not the
 * exact position: going from page 60 to 80 of 100 gives 75.
 */
export const BookProgress = reg("book-progress");
/**
 * Sums up one sitting with pages, minutes, lookups and marks. Hiding the page ends a sitting as
 * well, so one book can produce several of these.
 */
export const ReaderSessionEnd = reg("reader-session-end");
export const TtsPlay = reg("tts-play");
export const TtsFail = reg("tts-fail");
export const SentenceAnalyze = reg("sentence-analyze");
export const SentenceAnalyzeBlocked = reg("sentence-analyze-blocked");
export const SentenceAnalyzeFail = reg("sentence-analyze-fail");
export const TocOpen = reg("toc-open");
export const TocJump = reg("toc-jump");
/**
 * Sent with the name of the panel that opens; a return to "none" sends nothing.
 */
export const PanelView = reg("panel-view");
export const TocEditSave = reg("toc-edit-save");
export const TocEditSaveFail = reg("toc-edit-save-fail");
/**
 * The name on the wire is `book-chat-send`, and the two types after it follow that pattern.
 */
export const ChatSend = reg("book-chat-send");
export const ChatAnswer = reg("book-chat-answer");
export const ChatFail = reg("book-chat-fail");
export const ParagraphFixSave = reg("paragraph-fix-save");
/**
 * Unlike the other chat types, this one has no `book-` in its name, so a filter on that prefix
 * misses it.
 */
export const ChatCitationJump = reg("chat-citation-jump");
export const SearchRun = reg("search-run");

// Notes
export const NoteCreate = reg("note-create");
/**
 * An operation wrapped with `trackEvent` for `NoteCreate` leaves no event when it rejects, so a
 * failure shows up only if this type is tracked separately.
 */
export const NoteCreateFail = reg("note-create-fail");
export const NoteEdit = reg("note-edit");
export const NoteEditFail = reg("note-edit-fail");
export const NoteDelete = reg("note-delete");
export const NoteDeleteFail = reg("note-delete-fail");

// Listening. No screen tells these yet.
for (const type of ["listen-start", "listen-play", "listen-blocked", "listen-fail"]) reg(type);

// Ink and recall
export const InkSave = reg("ink-save");
export const InkSaveFail = reg("ink-save-fail");
export const InkDelete = reg("ink-delete");
export const InkDeleteFail = reg("ink-delete-fail");
export const RecallStart = reg("recall-start");
export const RecallCheck = reg("recall-check");

// Bookmarks and search results
export const BookmarkAdd = reg("bookmark-add");
export const BookmarkAddFail = reg("bookmark-add-fail");
export const BookmarkRemove = reg("bookmark-remove");
export const BookmarkRemoveFail = reg("bookmark-remove-fail");
export const BookmarkJump = reg("bookmark-jump");
export const SearchResultJump = reg("search-result-jump");

// Share card
export const ShareCardOpen = reg("share-card-open");
export const ShareCardCopy = reg("share-card-copy");
export const ShareCardDownload = reg("share-card-download");
export const ShareCardFail = reg("share-card-fail");

// Review and vocabulary
export const ReviewStart = reg("review-start");
export const ReviewBlocked = reg("review-blocked");
export const ReviewStartFail = reg("review-start-fail");
export const ReviewComplete = reg("review-complete");
export const ReviewAnswer = reg("review-answer");
export const ReviewAnswerFail = reg("review-answer-fail");
export const ReviewAbandon = reg("review-abandon");
export const ReviewModeSwitch = reg("review-mode-switch");
export const VocabExport = reg("vocab-export");
// Not told yet.
reg("verb-table-open");
/**
 * The remark above concerns `verb-table-open` alone. That name is registered without a constant,
 * so it is taken and counted, but only `analyticsRegistry.get` or `list` can hand out its object.
 */
export const VocabPrint = reg("vocab-print");

// Application, settings and account
export const Milestone = reg("milestone");
export const ApiError = reg("api-error");
/**
 * Carries the kind, "error" or "rejection", and a message of at most 120 characters. One set of
 * listeners reports no more than five different messages.
 */
export const AppError = reg("app-error");
/**
 * `first` is true only when the platform's storage has no mark of an earlier start, so clearing
 * that storage makes the next start count as the first again.
 */
export const AppOpen = reg("app-open");
export const HomeTabSwitch = reg("home-tab-switch");
export const CatalogCoverResolved = reg("catalog-cover-resolved");
export const SettingsLLMSave = reg("settings-llm-save");
export const SettingsLocaleChange = reg("settings-locale-change");
export const SettingsThemeChange = reg("settings-theme-change");
export const DisplayChange = reg("display-change");
export const DisplaySaveFail = reg("display-save-fail");
export const NicknameChange = reg("nickname-change");
export const NicknameChangeFail = reg("nickname-change-fail");
export const AccountDeleteClick = reg("account-delete-click");
export const AccountDelete = reg("account-delete");
export const AccountDeleteFail = reg("account-delete-fail");
