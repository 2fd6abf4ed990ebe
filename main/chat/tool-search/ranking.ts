/** Okapi BM25 over the names and descriptions of tools, which are short: a word that comes again hardly counts more. */
const K1 = 0.9;
const B = 0.4;

export interface RankedTexts {
  /** The places of the texts that hold a word of the query, the best first. */
  rank(query: string): number[];
}

export function rankTexts(texts: readonly string[]): RankedTexts {
  const documents = texts.map((text) => {
    const words = wordsOf(text);
    const counts = new Map<string, number>();
    for (const word of words) counts.set(word, (counts.get(word) ?? 0) + 1);
    return { counts, length: words.length };
  });
  const averageLength = documents.reduce((sum, { length }) => sum + length, 0) / documents.length;
  const rarity = new Map<string, number>();
  const rarityOf = (word: string) => {
    const known = rarity.get(word);
    if (known !== undefined) return known;
    const containing = documents.filter(({ counts }) => counts.has(word)).length;
    const idf = Math.log((documents.length - containing + 0.5) / (containing + 0.5) + 1);
    rarity.set(word, idf);
    return idf;
  };
  const scoreOf = (word: string, { counts, length }: (typeof documents)[number]) => {
    const count = counts.get(word) ?? 0;
    if (count === 0) return 0;
    return (rarityOf(word) * count * (K1 + 1)) / (count + K1 * (1 - B + (B * length) / averageLength));
  };
  return {
    rank(query) {
      const words = wordsOf(query);
      return documents
        .map((document, place) => ({
          place,
          score: words.reduce((sum, word) => sum + scoreOf(word, document), 0),
        }))
        .filter(({ score }) => score > 0)
        .toSorted((one, other) => other.score - one.score)
        .map(({ place }) => place);
    },
  };
}

/** Tools are described in English: other letters find nothing. */
const wordsOf = (text: string): string[] =>
  text
    .toLowerCase()
    .split(/[^a-z0-9]+/)
    .filter(Boolean);
