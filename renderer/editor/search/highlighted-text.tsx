/*
 * Cuts plain text at the matches of a query and draws the pieces, a `mark` for a match and a
 * `span` for the text between. The cutting also tells how many matches it found, so a caller can
 * start the next text at the number after the last. Drawing repeats the same cut, so the numbers
 * agree as long as text, query and start are the same.
 */
import { createSearchQueryRegex } from '#shared/search-query.ts';

export interface SearchFragment {
  text: string;
  isMatch: boolean;
  matchId?: number;
}

/** Cuts a text at the matches of a query and numbers them from `startingMatchId` on. */
export function splitTextByQuery(
  text: string,
  query: string,
  startingMatchId: number,
): { fragments: SearchFragment[]; matchCount: number } {
  const fragments: SearchFragment[] = [];
  let position = 0;
  let matchCount = 0;
  if (query !== '') {
    // `matchAll` throws on a regex without the global flag. With a match of 3 characters at index
    // 2 of a 5-character text and a start of 7, the fragments are characters 0–1 unmarked and 2–4
    // as match 7; `position` ends at 5, so no tail follows.
    for (const match of text.matchAll(createSearchQueryRegex(query))) {
      if (match.index > position) fragments.push({ text: text.slice(position, match.index), isMatch: false });
      fragments.push({ text: match[0], isMatch: true, matchId: startingMatchId + matchCount });
      matchCount++;
      position = match.index + match[0].length;
    }
  }
  // An empty text still gives one empty fragment, so the list is never empty.
  if (position < text.length || fragments.length === 0)
    fragments.push({ text: text.slice(position), isMatch: false });
  return { fragments, matchCount };
}

interface HighlightedTextProps {
  text: string;
  query: string;
  startingMatchId: number;
  currentGlobalMatchIndex?: number;
  className?: string;
}

/** Plain text with its matches marked; the marks carry the numbers that run through the whole screen. */
export function HighlightedText({
  text,
  query,
  startingMatchId,
  currentGlobalMatchIndex,
  className,
}: HighlightedTextProps) {
  if (query === '') return <span className={className}>{text}</span>;
  const { fragments } = splitTextByQuery(text, query, startingMatchId);
  return (
    <span className={className}>
      {fragments.map(({ text: part, matchId }, index) =>
        matchId === undefined ? (
          // biome-ignore lint/suspicious/noArrayIndexKey: a fragment is its position
          <span key={index}>{part}</span>
        ) : (
          <mark
            className={
              matchId === currentGlobalMatchIndex
                ? 'rounded-xs bg-orange-400/70 text-foreground'
                : 'rounded-xs bg-yellow-300/50 text-inherit'
            }
            data-search-match-id={matchId}
            key={`match-${matchId}`}
          >
            {part}
          </mark>
        ),
      )}
    </span>
  );
}
