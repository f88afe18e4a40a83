import { Skeleton } from "../foundations/Skeleton.tsx";

export function BookSettingsError({ message }: { message: string }) {
  return (
    <p data-testid="book-settings-error" className="book-settings-error" role="alert">
      {message}
    </p>
  );
}

/** Takes the room of the settings while the book is on its way. */
export function BookSettingsSkeleton() {
  return (
    <div data-testid="book-settings-skeleton" className="book-settings-skeleton">
      <div className="book-settings-skeleton-head">
        <Skeleton className="book-settings-skeleton-cover" />
        <div className="book-settings-skeleton-meta">
          <Skeleton className="book-settings-skeleton-title" />
          <Skeleton className="book-settings-skeleton-sub" />
        </div>
      </div>
      <Skeleton className="book-settings-skeleton-body" />
    </div>
  );
}
