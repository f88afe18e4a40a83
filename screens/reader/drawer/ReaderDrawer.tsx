import type { ComponentProps, ReactNode } from "react";
import { type Translate, useT } from "#core/base/locale/translate.ts";
import type { VocabularyEntry } from "#core/data/backend/records/vocabulary.ts";
import { EntryRow, type EntryRowProps } from "#design/controls/EntryRow.tsx";
import { DrawerHeader, type DrawerHeaderProps } from "#design/dialogs/DrawerHeader.tsx";
import { iconUrlFor } from "#design/foundations/icons.ts";
import { usePaper } from "#design/foundations/PaperContext.ts";
import { EmptyState } from "#design/pages/EmptyState.tsx";
import { exportVocabularyCsv } from "../../vocabulary/exportVocabularyCsv.ts";
import { VocabularyDrawerList } from "../../vocabulary/VocabularyDrawerList.tsx";
import { BookmarkList } from "../bookmarks/BookmarkList.tsx";
import { NotesList } from "../notes/NotesList.tsx";

interface Dismissible {
  /** Closes the drawer. */
  onDismiss?: () => void;
}

export type DrawerContent = Dismissible &
  (
    | ({ kind: "bookmarks" } & ComponentProps<typeof BookmarkList>)
    | ({ kind: "notes" } & ComponentProps<typeof NotesList>)
    | ({ kind: "vocab" } & ComponentProps<typeof VocabularyDrawerList<VocabularyEntry>>)
    | { kind: "rows"; rows: readonly (EntryRowProps & { id: string })[] }
  );

interface ReaderDrawerProps {
  title?: string;
  count?: number | string;
  side?: "left" | "right";
  /** Whether the drawer has a head of its own. */
  chrome?: boolean;
  /** What a list of plain rows says when it is empty. */
  emptyTitle?: string;
  emptyBody?: string;
  content: DrawerContent;
  tourKey?: string;
}

/** A list of what belongs to the open book. */
export function ReaderDrawer({
  title = "",
  count,
  side = "right",
  chrome = true,
  emptyTitle = "",
  emptyBody,
  content,
  tourKey,
}: ReaderDrawerProps) {
  const t = useT();
  const paper = usePaper();
  const body = (): ReactNode => {
    switch (content.kind) {
      case "bookmarks":
        return <BookmarkList {...content} />;
      case "notes":
        return <NotesList {...content} />;
      case "vocab":
        return <VocabularyDrawerList {...content} />;
      case "rows":
        if (content.rows.length === 0)
          return <EmptyState size="sm" paper={paper} title={emptyTitle} body={emptyBody} />;
        return (
          <ul>
            {content.rows.map(({ id, ...row }) => (
              <EntryRow key={id} {...row} />
            ))}
          </ul>
        );
    }
  };
  return (
    <div
      data-testid="drawer"
      className="el-drawer"
      data-tour-target={tourKey}
      data-chrome={chrome ? "true" : undefined}
      data-side={side}
      data-layout={content.kind === "notes" && content.layout === "cards" ? "cards" : "rows"}
      data-kind={content.kind}
    >
      {chrome && (
        <DrawerHeader
          edge="drawer"
          variant="label"
          title={title}
          count={count}
          closeLabel={t("common.close")}
          onClose={content.onDismiss}
          {...vocabExportAction(content, t)}
        />
      )}
      {body()}
    </div>
  );
}

/** The button in the drawer's head that exports the marked words; undefined when there are none. */
export function vocabExportAction(
  content: DrawerContent,
  t: Translate,
): Pick<DrawerHeaderProps, "actionIconUrl" | "actionTitle" | "actionTestId" | "onAction"> | undefined {
  if (content.kind !== "vocab" || content.entries.length === 0) return undefined;
  return {
    actionIconUrl: iconUrlFor("download"),
    actionTitle: t("vocab.export"),
    actionTestId: "vocab-export-btn",
    onAction: () => void exportVocabularyCsv(content.entries),
  };
}
