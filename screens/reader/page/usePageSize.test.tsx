// @vitest-environment happy-dom
import { useState } from "react";
import { expect, test, vi } from "vitest";
import { byTestId, observeSizes, render } from "#design/testing/render.ts";
import { usePageSize } from "./usePageSize.ts";

/**
 * Both elements reach the hook through state, as they exist only after the first render. The
 * result is written into a data attribute, where the test can read it.
 */
function Reader() {
  const [column, setColumn] = useState<HTMLElement | null>(null);
  const [page, setPage] = useState<HTMLElement | null>(null);
  const { pageWidth, pageHeight } = usePageSize(column, page);
  return (
    <div ref={setColumn} data-testid="column" style={{ padding: "10px" }}>
      <div ref={setPage} data-testid="page" style={{ padding: "20px 30px" }} data-size={`${pageWidth} ${pageHeight}`} />
    </div>
  );
}

test("pages are laid out for the room between the edges, which each side of the window changes", () => {
  vi.spyOn(console, "info").mockReturnValue();
  const changeSizes = observeSizes();
  // Changed in place below: the getters on the prototype read it at each call, for the column and
  // the page alike.
  const room = { clientWidth: 800, clientHeight: 600 };
  for (const side of ["clientWidth", "clientHeight"] as const) {
    vi.spyOn(HTMLElement.prototype, side, "get").mockImplementation(() => room[side]);
  }
  render(<Reader />);
  const size = () => byTestId("page").dataset.size;
  expect(size()).toBe("676 484");
  room.clientHeight = 500;
  changeSizes();
  // Taking 100 from one side takes 100 from that side of the page, 484 to 384, and leaves the
  // other as it was.
  expect(size()).toBe("676 384");
  room.clientWidth = 700;
  changeSizes();
  expect(size()).toBe("576 384");
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});
