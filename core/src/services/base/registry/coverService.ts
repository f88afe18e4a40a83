/** An outside service that has cover pictures of well-known books. */
export interface CoverService {
  /** The address that searches are sent to. */
  search: string;
  /** What the addresses of its pictures begin with. */
  pictures: string;
}

let service: CoverService | undefined;

export function setCoverService(next: CoverService | undefined): void {
  service = next;
}

/** The cover service. Not every program has one, since it learns what the program's readers look at. */
export function getCoverService(): CoverService | undefined {
  return service;
}
