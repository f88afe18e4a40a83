export interface CatalogBook {
  id: string;
  title: string;
  authors: { name: string; deathYear?: number | null }[];
  languages: string[];
  /** `txt` where a text can be downloaded, `cover` an image URL. */
  formats: { txt?: string; cover?: string };
  /** "gutenberg" for Project Gutenberg books. */
  source: string;
  sourceId: string;
}

export interface CatalogPage {
  hits: CatalogBook[];
  totalHits: number;
}
