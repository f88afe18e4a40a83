/*
 * Draws a one-line message about an upload.
 */
import { mergeClassNames } from "../foundations/markup.ts";

export interface UploadNoticesProps {
  label: string;
  /**
   * An error is an alert, which screen readers announce at once; a warning or no tone is a status,
   * which waits.
   */
  tone?: "error" | "warn";
  instance?: string;
  className?: string;
}

export function UploadNotices({ label, tone, instance, className }: UploadNoticesProps) {
  return (
    <div
      data-testid="upload-notices"
      className={mergeClassNames("upload-notice", className)}
      data-instance={instance}
      data-tone={tone}
      role={tone === "error" ? "alert" : "status"}
    >
      {label}
    </div>
  );
}
