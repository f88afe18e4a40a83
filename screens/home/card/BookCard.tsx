import { type MouseEvent, type ReactNode, useRef, useState } from "react";
import type { ShelfBook } from "#core/data/books/loadShelf.ts";
import { useBookSpeaker } from "#core/speech/speaker/useBookSpeaker.ts";
import type { EditableTitleHandle } from "#design/controls/EditableTitle.tsx";
import { cssVars } from "#design/foundations/markup.ts";
import { swallow } from "#design/interaction/swallow.ts";
import { useInAppLink } from "#design/interaction/useInAppLink.ts";
import { useLongPress } from "#design/interaction/useLongPress.ts";
import type { BookCardActsProps } from "#design/shelf/BookCardInfo.tsx";
import { BookCardBody } from "./BookCardBody.tsx";
import { BookCardHoverTabs } from "./BookCardHoverTabs.tsx";
import { BookContextMenu } from "./BookContextMenu.tsx";
import { isBookNotReady } from "./isBookNotReady.ts";
import { useCardHover } from "./useCardHover.ts";
import { useDeleteGuard } from "./useDeleteGuard.ts";

/** Below this width there is no room for the tabs beside a card: a long press opens a menu instead. */
const NARROW_WINDOW_PX = 640;

interface BookCardProps {
  book: ShelfBook;
  /** Resolves to false when the book is still there. */
  onDelete: (bookId: string) => boolean | Promise<boolean>;
  onRename: (bookId: string, title: string) => void;
  /** Given where the book is shown as a source of words: its card leads to them, and can neither rename nor delete the book. */
  mastery?: { to: string; acts: BookCardActsProps };
}

export function BookCard({ book, onDelete, onRename, mastery }: BookCardProps) {
  const frame = useRef<HTMLDivElement>(null);
  const titleRef = useRef<EditableTitleHandle>(null);
  /** The delete tab was clicked once. */
  const [armed, setArmed] = useState(false);
  const [menuAnchor, setMenuAnchor] = useState<DOMRect | null>(null);
  const { deleting, remove } = useDeleteGuard(onDelete);
  const { hovered, hoverHandlers } = useCardHover(book.id);
  const longPress = useLongPress({
    enabled: window.innerWidth < NARROW_WINDOW_PX && !mastery,
    onLongPress: () => setMenuAnchor(frame.current?.getBoundingClientRect() ?? null),
  });
  const progress = Math.round(book.progressRatio * 100);

  const dropClickOfLongPress = (event: MouseEvent) => {
    if (!longPress.didFire()) return;
    swallow(event);
    longPress.reset();
  };
  const deleteInTwoSteps = () => {
    if (armed) void remove(book.id);
    setArmed(!armed);
  };

  return (
    <div
      ref={frame}
      className="book-card-frame"
      data-book-id={book.id}
      style={cssVars({ "--progress": `${progress}%` })}
      onClickCapture={dropClickOfLongPress}
      {...longPress.handlers}
      {...hoverHandlers}
    >
      <BookCardLink book={book} to={mastery?.to}>
        <BookCardBody
          book={book}
          progress={progress}
          acts={mastery?.acts}
          speaker={useBookSpeaker(book.id, book.language)}
          hovered={hovered}
          armed={armed}
          deleting={deleting}
          titleRef={titleRef}
          onRename={mastery ? undefined : onRename}
          onDisarm={() => setArmed(false)}
        />
      </BookCardLink>
      {(hovered || armed) && !deleting && (
        <BookCardHoverTabs
          bookId={book.id}
          title={book.title}
          armed={armed}
          onDelete={mastery ? undefined : deleteInTwoSteps}
          onDisarm={() => setArmed(false)}
        />
      )}
      {menuAnchor && (
        <BookContextMenu
          bookId={book.id}
          anchorRect={menuAnchor}
          onClose={() => setMenuAnchor(null)}
          onRename={() => titleRef.current?.enterEdit()}
          onDelete={() => void remove(book.id)}
        />
      )}
    </div>
  );
}

interface BookCardLinkProps {
  book: ShelfBook;
  /** Where the card leads; by default to the book itself. */
  to?: string;
  children: ReactNode;
}

function BookCardLink({ book, to = `/read/${encodeURIComponent(book.id)}`, children }: BookCardLinkProps) {
  const link = useInAppLink(to);
  if (isBookNotReady(book)) return <div className="book-card-link">{children}</div>;
  return (
    <a className="book-card-link" draggable={false} {...link}>
      {children}
    </a>
  );
}
