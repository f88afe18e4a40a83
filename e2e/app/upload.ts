import type { Program } from "../driver.ts";

/** Where a book is kept: on this computer or in the account. */
export type Place = "local" | "cloud";

/** Puts a book on the shelf, through the upload dialog. The name's ending tells its format. */
export async function upload(
  program: Program,
  name: string,
  content: string | Uint8Array,
  place: Place = "local",
): Promise<void> {
  await pickFile(program, name, content);
  await confirmUpload(program, place);
  await program.page.getByTestId("upload-modal").waitFor({ state: "detached" });
}

/** Opens the upload dialog, if it isn't open, and gives it a file. */
export async function pickFile(program: Program, name: string, content: string | Uint8Array): Promise<void> {
  if (!(await program.page.getByTestId("upload-modal").isVisible())) await program.click("home-upload-btn");
  const file = { name, mimeType: "", buffer: Buffer.from(content) };
  await program.page.getByTestId("upload-file-input").setInputFiles(file);
}

/** Drops a text file on the window, which opens the upload dialog. */
export async function dropFile({ page }: Program, name: string, text: string): Promise<void> {
  await page.evaluate(
    ([name, text]) => {
      const dataTransfer = new DataTransfer();
      dataTransfer.items.add(new File([text], name, { type: "text/plain" }));
      for (const type of ["dragenter", "dragover", "drop"]) {
        document.body.dispatchEvent(new DragEvent(type, { dataTransfer, bubbles: true }));
      }
    },
    [name, text] as const,
  );
}

export async function confirmUpload(program: Program, place: Place = "local"): Promise<void> {
  await program.click(`upload-dest-${place}`);
  await program.click("dialog-cta");
}

/** What the dialog says against the file. */
export const uploadError = ({ page }: Program): Promise<string | null> =>
  page.locator('[data-instance="upload-error"]').textContent();
