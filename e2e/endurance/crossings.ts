import type { LoggedRequest } from "../../local-backend/Control.ts";
import type { Kind } from "./kinds.ts";

/** The part of the addresses of records that are read, changed and put back whole, whatever is there by then. */
const PATHS: Partial<Record<Kind, string>> = {
  chapter: "/manual-toc",
  settings: "/settings",
  preferences: "/preferences",
};

/**
 * Whether two computers have read a record before either put it back. The backend knows no way to tell that, so the later one
 * takes back what the earlier one changed. `id` is part of the record's address.
 */
export function haveCrossed(kind: Kind, id: string, lines: readonly (readonly LoggedRequest[])[]): boolean {
  const path = PATHS[kind];
  if (!path) return false;
  const times = lines.map((requests) => {
    const ofKind = requests.filter((request) => request.path.includes(path));
    const isWrite = ({ method, path }: LoggedRequest) => method !== "GET" && path.includes(id);
    return ofKind.flatMap((request, at) => {
      if (!isWrite(request)) return [];
      const read = ofKind.slice(0, at).findLast(({ method }) => method === "GET") ?? request;
      return { from: Date.parse(read.at), to: Date.parse(request.at) };
    });
  });
  return times.some((own, line) =>
    own.some(({ from, to }) =>
      times.some((others, other) => other !== line && others.some((it) => it.from <= to && it.to >= from)),
    ),
  );
}
