export interface Story {
  id: string;
  file: string;
  title: string;
  author: string;
  deathYear?: number;
  language: string;
}

export const stories: readonly Story[] = [];
