/*
 * Pins down which links count as wiki articles, when a list of them at the end of an answer is cut
 * off, and what is left of links that a chat can't open.
 */
import { expect, test } from 'vitest';
import { extractWikiCitations, stripNonWebLinks, stripTrailingWikiCitations } from './wiki-citations.ts';

const A = '[Exams](./courses/../topics/exams.md)';
const B = '[Rooms](topics/rooms%20a.md)';

test('an article is cited once, by its place in the wiki', () => {
  // "courses" is pushed and popped again by "..", so both links to Exams meet at topics/exams.md
  // and the first title wins. "50%.md" can't be decoded and is kept as written; "x.MD" fails
  // because the ending is matched in lower case.
  const text = `${A} and ${B}, [again](topics/exams.md), [web](https://a.test/b.md), [up](../..), [no](x.MD), [%](50%.md)`;
  expect(extractWikiCitations(text)).toEqual([
    { path: 'topics/exams.md', title: 'Exams' },
    { path: 'topics/rooms a.md', title: 'Rooms' },
    { path: '50%.md', title: '%' },
  ]);
});

test.each([
  ['behind a cue', `Room 4.\n\nSources:\n\n- ${A}\n- ${B}\n`, 'Room 4.'],
  ['at the end of a line', `Room 4. ${A}, ${B}`, 'Room 4.'],
  ['behind a cue in the line', `Room 4. 출처: ${A}`, 'Room 4.'],
  ['alone at the end', `Room 4.\n\n${A}\n${B}`, 'Room 4.'],
  ['inside a sentence', `It is in ${A}`, `It is in ${A}`],
  ['a cue before other text', 'Sources:\nthe web', 'Sources:\nthe web'],
])('links to articles: %s', (_where, markdown, stripped) => {
  expect(stripTrailingWikiCitations(markdown)).toBe(stripped);
});

test('links that lead nowhere leave their words', () => {
  expect(stripNonWebLinks(`It is in ${A}, see [this](https://a.test) and [that](javascript:x)`)).toBe(
    'It is in Exams, see [this](https://a.test) and that',
  );
});
