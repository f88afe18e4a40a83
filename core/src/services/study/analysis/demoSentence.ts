/** What the tour has analysed: the first sentence of the starter book's first chapter, as the catalog's text has it. */
export const DEMO_SENTENCE = {
  language: "de",
  sentence:
    "Als Gregor Samsa eines Morgens aus unruhigen Träumen erwachte, fand er sich in seinem Bett zu einem ungeheueren Ungeziefer verwandelt.",
};
