/** What speech recognition can be told of a note before it gets too long to help. */
export const KEYWORD_PROMPT_CHAR_LIMIT = 600;

export interface FolderKeywords {
  folderName: string;
  /** As the user typed them. */
  keywords: string;
}

const wordsOf = (text: string | null | undefined, separator: RegExp) =>
  (text ?? '')
    .split(separator)
    .map((word) => word.trim())
    .filter(Boolean);

/**
 * Keywords from several places as one list; the first place counts most, and its spelling wins. The first word that
 * no longer fits ends the list. Null when nothing is left.
 */
export function mergeKeywordPrompt(
  tiers: readonly (string | null | undefined)[],
  charLimit = KEYWORD_PROMPT_CHAR_LIMIT,
): string | null {
  const seen = new Set<string>();
  let merged = '';
  for (const word of tiers.flatMap((tier) => wordsOf(tier, /[,\r\n]/))) {
    const key = word.toLowerCase();
    if (seen.has(key)) continue;
    const longer = merged ? `${merged}, ${word}` : word;
    if (longer.length > charLimit) break;
    seen.add(key);
    merged = longer;
  }
  return merged || null;
}

/** Adds earlier keywords to those of now; a word that differs in letter case is another one. */
export function addEarlierKeywords(current: string, earlier: string): string {
  return [...new Set([...wordsOf(current, /,/), ...wordsOf(earlier, /,/)])].join(', ');
}
