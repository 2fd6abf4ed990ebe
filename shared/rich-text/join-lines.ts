import { alignLetters, alignWords, wordsOf } from './align-letters.ts';
import { areTooLong } from './align-lists.ts';
import {
  isBlockElement,
  isLineOfText,
  isRichTextLeaf,
  type RichTextElement,
  type RichTextNode,
  serializeRichTextContentIdentity,
  stripNodeIdentity,
} from './value.ts';

/** A letter with its marks, or a link or chip, which counts as one. */
interface Letter {
  /** Tells it from others, without its marks. */
  readonly text: string;
  readonly marks: string;
  readonly node: RichTextNode;
}

/** A quote of one line is still that line. */
export function lineOf(block: RichTextElement): RichTextElement {
  const [line, ...more] = block.children;
  const isAlone = block.type === 'blockquote' && more.length === 0;
  return isAlone && line && isBlockElement(line) && isLineOfText(line) ? line : block;
}

/**
 * One line out of two that were made from the same one: two people type in one paragraph, or somebody ticks an item while
 * its text is being written. Nothing when both changed the same words, or one of them wrote a line of its own.
 */
export function joinLines(
  was: RichTextElement,
  own: RichTextElement,
  other: RichTextElement,
): RichTextElement | undefined {
  if (![was, own, other].every((block) => isLineOfText(block) && !block.children.some(isBlockElement)))
    return;
  const [before, mine, theirs] = [was, own, other].map(({ children }) => children.flatMap(readLetters)) as [
    Letter[],
    Letter[],
    Letter[],
  ];
  const placesIn = (letters: Letter[]) => new Map(alignLetters(textsOf(before), textsOf(letters)));
  const [inMine, inTheirs] = [placesIn(mine), placesIn(theirs)];
  if (Math.min(inMine.size, inTheirs.size) * 2 < before.length) return;

  const joined: Letter[] = [];
  let [start, ownStart, otherStart] = [0, 0, 0];
  for (let index = 0; index <= before.length; index++) {
    const isEnd = index === before.length;
    const ownPlace = isEnd ? mine.length : inMine.get(index);
    const otherPlace = isEnd ? theirs.length : inTheirs.get(index);
    // Between two letters that both have kept.
    if (ownPlace === undefined || otherPlace === undefined) continue;
    const between = joinStretch(
      before.slice(start, index),
      mine.slice(ownStart, ownPlace),
      theirs.slice(otherStart, otherPlace),
    );
    if (!between) return;
    const [last, next] = [before[start - 1], before[index]];
    joined.push(...(isBlank(last) && isBlank(next) ? between.flatMap(apart) : between.flat()));
    [start, ownStart, otherStart] = [index + 1, ownPlace + 1, otherPlace + 1];
    const [letter, ownLetter, otherLetter] = [before[index], mine[ownPlace], theirs[otherPlace]];
    if (!letter || !ownLetter || !otherLetter) continue;
    joined.push(ownLetter.marks === letter.marks ? otherLetter : ownLetter);
  }
  return { ...other, ...changedProperties(was, own), children: writeLetters(joined) };
}

/**
 * One line out of two of which nobody knows what they were made from: with all that either holds. Nothing when they share no word,
 * or when both have words of their own in several places, which nobody could read in one.
 */
export function uniteLines(own: RichTextElement, other: RichTextElement): RichTextElement | undefined {
  const [mine, theirs] = [own, other].map(({ children }) => children.flatMap(readLetters)) as [
    Letter[],
    Letter[],
  ];
  const common = alignWords(wordsOf(textsOf(mine)), wordsOf(textsOf(theirs)));
  const both = common.flatMap(([{ from, to }]) => [...mine.slice(from, to), ...readLetters({ text: ' ' })]);
  if (both.length === 0) return;
  let differences = 0;
  let [start, otherStart] = [0, 0];
  const ends = [
    { from: mine.length, to: 0 },
    { from: theirs.length, to: 0 },
  ] as const;
  for (const [word, otherWord] of [...common, ends]) {
    const between = [mine.slice(start, word.from), theirs.slice(otherStart, otherWord.from)];
    if (between.every((letters) => letters.some(({ text }) => text.trim() !== ''))) differences++;
    [start, otherStart] = [word.to, otherWord.to];
  }
  if (differences > 1) return;
  return joinLines({ ...other, children: writeLetters(both) }, own, other);
}

const textsOf = (letters: readonly Letter[]) => letters.map(({ text }) => text);

function readLetters(node: RichTextNode): Letter[] {
  if (!isRichTextLeaf(node)) {
    return [{ text: serializeRichTextContentIdentity([stripNodeIdentity(node)]), marks: '', node }];
  }
  const marks = serializeRichTextContentIdentity([{ ...node, text: '.' }]);
  // By whole characters: half an emoji is no letter.
  return [...node.text].map((text) => ({ text, marks, node: { ...node, text } }));
}

/** Behind words of one person comes a blank before those of another. */
const apart = (letters: Letter[], index: number, all: Letter[][]): Letter[] => {
  const [first, before] = [letters[0], all[index - 1]?.at(-1)];
  if (!first || !before || isBlank(first) || isBlank(before)) return letters;
  return [...readLetters({ ...(isRichTextLeaf(first.node) && first.node), text: ' ' }), ...letters];
};

/** Nothing is, too. */
const isBlank = (letter: Letter | undefined) => letter === undefined || letter.text.trim() === '';

/** What comes in place of the old letters, by who wrote it. Nothing when both changed them. */
function joinStretch(was: Letter[], own: Letter[], other: Letter[]): Letter[][] | undefined {
  const [before, mine, theirs] = [was, own, other].map((letters) =>
    letters.map(({ text, marks }) => `${marks} ${text}`).join('\n'),
  ) as [string, string, string];
  if (mine === before || mine === theirs) return [other];
  if (theirs === before) return [own];
  if (was.length > 0) {
    // Who only took letters away has written nothing that could get lost; what the other one has made of them stays.
    const [isOwnLess, isOtherLess] = [isPartOf(own, was), isPartOf(other, was)];
    // Both may have kept letters in a stretch too long to find them.
    if (isOwnLess && isOtherLess)
      return areTooLong(was.length, Math.max(own.length, other.length)) ? undefined : [];
    // Who only wrote beside them hasn't touched what the other one has changed or deleted.
    const beside = besideOf(was, own, other) ?? besideOf(was, other, own);
    if (beside) return beside;
    if (isOwnLess) return [other];
    return isOtherLess ? [own] : undefined;
  }
  // The same person typed both, and one got further.
  if (mine.startsWith(theirs)) return [own];
  return theirs.startsWith(mine) ? [other] : [other, own];
}

/** The changed letters with those that somebody else has put before or behind the old ones. */
function besideOf(was: Letter[], longer: Letter[], changed: Letter[]): Letter[][] | undefined {
  const added = longer.length - was.length;
  if (added < 0) return;
  const isWas = (from: number) => was.every((letter, at) => isSameLetter(letter, longer[from + at]));
  if (isWas(added)) return [longer.slice(0, added), changed];
  return isWas(0) ? [changed, longer.slice(was.length)] : undefined;
}

const isSameLetter = (one: Letter, other: Letter | undefined) =>
  one.text === other?.text && one.marks === other.marks;

/** Whether the letters stand in the others, in their order. */
function isPartOf(letters: readonly Letter[], others: readonly Letter[]): boolean {
  let found = 0;
  for (const letter of others) if (isSameLetter(letter, letters[found])) found++;
  return found === letters.length;
}

function changedProperties(was: RichTextElement, own: RichTextElement): Record<string, unknown> {
  const names = Object.keys({ ...was, ...own }).filter(
    (name) => !['id', 'children', 'aiSuggestion'].includes(name),
  );
  const changed = names.filter((name) => JSON.stringify(was[name]) !== JSON.stringify(own[name]));
  return Object.fromEntries(changed.map((name) => [name, own[name]]));
}

function writeLetters(letters: readonly Letter[]): RichTextNode[] {
  const nodes: RichTextNode[] = [];
  let marks: string | undefined;
  for (const { node, text, marks: own } of letters) {
    const last = nodes.at(-1);
    if (!isRichTextLeaf(node)) {
      // An editor needs a text on both sides of it.
      if (!last || !isRichTextLeaf(last)) nodes.push({ text: '' });
      nodes.push(node);
      marks = undefined;
    } else if (last && isRichTextLeaf(last) && own === marks) last.text += text;
    else {
      nodes.push({ ...node });
      marks = own;
    }
  }
  const last = nodes.at(-1);
  if (!last || !isRichTextLeaf(last)) nodes.push({ text: '' });
  return nodes;
}
