import { joinLines, lineOf, uniteLines } from './join-lines.ts';
import {
  isEmptyRichTextValue,
  lettersOf,
  type RichTextElement,
  type RichTextValue,
  serializeRichTextContentIdentity,
  stripNodeIdentity,
} from './value.ts';

interface Texts {
  /** What both began with. */
  base: RichTextValue;
  own: RichTextValue;
  other: RichTextValue;
}

/**
 * One text out of two that went different ways. What only one of them changed is taken from it. Where both changed the
 * same words, both blocks stay: a line too many can be deleted, one that is gone can't be brought back.
 */
export function joinTexts({ base, own, other }: Texts): RichTextValue {
  if (isEmptyRichTextValue(other)) return own;
  const [before, mine, theirs] = [byId(base), byId(own), byId(other)];
  const joined = other.flatMap((block) => {
    const [was, is] = [before.get(block.id), mine.get(block.id)];
    if (!is) return isSame(was, block) ? [] : [block];
    return joinBlocks(was, is, block);
  });
  for (const [index, block] of own.entries()) {
    if (theirs.has(block.id) || isSame(before.get(block.id), block)) continue;
    const previous = own.slice(0, index).findLast(({ id }) => joined.some((one) => one.id === id));
    joined.splice(joined.findLastIndex(({ id }) => previous && id === previous.id) + 1, 0, block);
  }
  return joined;
}

const byId = (value: RichTextValue) => new Map(value.map((block) => [block.id, block]));

function joinBlocks(
  was: RichTextElement | undefined,
  own: RichTextElement,
  other: RichTextElement,
): RichTextElement[] {
  if (isSame(own, other) || isSame(was, own)) return [other];
  if (isSame(was, other)) return [own];
  const line = was
    ? joinLines(lineOf(was), lineOf(own), lineOf(other))
    : uniteLines(lineOf(own), lineOf(other));
  if (line) {
    const frame = !was || own.type === was.type ? other : own;
    const inner = lineOf(frame);
    return [
      inner === frame ? { ...line, id: frame.id } : { ...frame, children: [{ ...line, id: inner.id }] },
    ];
  }
  const [ownLetters, otherLetters] = [lettersOf(own), lettersOf(other)];
  if (holds(ownLetters, otherLetters)) return [own];
  if (holds(otherLetters, ownLetters)) return [other];
  const { id: _, ...copy } = own;
  return [other, copy];
}

function isSame(one: RichTextElement | undefined, other: RichTextElement): boolean {
  return one !== undefined && identityOf(one) === identityOf(other);
}

/** Whether the AI's part in a block has been reviewed is no difference. */
const identityOf = (block: RichTextElement) => serializeRichTextContentIdentity([stripNodeIdentity(block)]);

/** Tells of blocks whether a text has all their letters. */
export function findHeld(text: RichTextValue): (block: RichTextElement) => boolean {
  const lettersIn = new Map(text.map((block) => [block.id, lettersOf(block)]));
  // Most blocks stand in many texts.
  const known = new WeakMap<RichTextElement, boolean>();
  return (block) => {
    const isHeld = known.get(block) ?? holds(lettersIn.get(block.id) ?? '', lettersOf(block));
    known.set(block, isHeld);
    return isHeld;
  };
}

/** Whether all letters of the second stand in the first, in their order. */
function holds(letters: string, others: string): boolean {
  let found = 0;
  for (let index = 0; index < letters.length && found < others.length; index++) {
    if (letters[index] === others[found]) found++;
  }
  return found === others.length;
}
