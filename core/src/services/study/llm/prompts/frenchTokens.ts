/** How French words that are written together count. */
export const FRENCH_TOKENS =
  'Elisions ("l\'eau", "d\'un", "j\'ai", "qu\'il", "s\'en") stay ONE token, and "au", "aux", "du", "des" are single tokens.';
