import { alignLists } from './align-lists.ts';
import { lineOf } from './join-lines.ts';
import {
  isLineOfText,
  lettersOf,
  type RichTextElement,
  type RichTextValue,
  serializeRichTextContentIdentity,
} from './value.ts';

type ToMarkdown = (value: RichTextValue) => string;

/**
 * Finds the blocks of a known text again in one that was made from it by way of markdown. Markdown tells neither which
 * block a line was nor how it is aligned: without this every block would pass for a new one, and a paragraph in which
 * somebody types would stand there twice. A new block gets an id of its own.
 */
export function withKnownBlocks(
  text: RichTextValue,
  known: RichTextValue,
  toMarkdown: ToMarkdown,
): RichTextValue {
  if (text.every(({ id }) => id)) return text;
  const taken = new Set(text.map(({ id }) => id));
  // Thousands of blocks are compared with each other.
  const [isKnownFree, isNew] = [known.map(({ id }) => !taken.has(id)), text.map(({ id }) => !id)];
  const isFree = (one: number, other: number) => isNew[other] === true && isKnownFree[one] === true;
  const [knownForms, forms] = [readings(known, toMarkdown), readings(text, toMarkdown)];
  const same = alignLists(known.length, text.length, (one, other) => {
    if (!isFree(one, other)) return false;
    return (
      knownForms.content(one) === forms.content(other) || knownForms.markdown(one) === forms.markdown(other)
    );
  });
  const found = new Map(same.map(([one, other]) => [other, known[one] as RichTextElement]));

  // Between those, blocks that were written on.
  let [start, textStart] = [0, 0];
  for (const [end, textEnd] of [...same, [known.length, text.length] as const]) {
    const isAlike = (one: number, other: number) =>
      isFree(start + one, textStart + other) &&
      areAlike(knownForms.line(start + one), forms.line(textStart + other));
    for (const [one, other] of alignLists(end - start, textEnd - textStart, isAlike)) {
      const [was, is] = [known[start + one], text[textStart + other]] as [RichTextElement, RichTextElement];
      found.set(textStart + other, { ...looksFor(was, is), ...is, id: was.id ?? createId() });
    }
    [start, textStart] = [end + 1, textEnd + 1];
  }
  return text.map((block, index) => (block.id ? block : (found.get(index) ?? { ...block, id: createId() })));
}

/** What a list's item is besides its text doesn't fit the heading that it has become. */
function looksFor(was: RichTextElement, is: RichTextElement): Partial<RichTextElement> {
  if (kindOf(was) === kindOf(is)) return was;
  if (!isLineOfText(was) || !isLineOfText(is)) return {};
  const { listStyleType: _style, listStart: _start, indent: _indent, checked: _checked, ...looks } = was;
  return looks;
}

const kindOf = ({ type, listStyleType }: RichTextElement) => `${type} ${listStyleType}`;

const createId = () => crypto.randomUUID().slice(-12);

/** How blocks read, each found out only once, and only if it is asked for. */
function readings(blocks: RichTextValue, toMarkdown: ToMarkdown) {
  const once = <Form>(read: (block: RichTextElement) => Form) => {
    const known: Form[] = [];
    return (index: number) => {
      known[index] ??= read(blocks[index] as RichTextElement);
      return known[index] as Form;
    };
  };
  return {
    line: once(
      (block): Line => ({
        kind: kindOf(block),
        isOfText: isLineOfText(lineOf(block)),
        letters: lettersOf(block).trim(),
      }),
    ),
    content: once((block) => serializeRichTextContentIdentity([block])),
    // An item alone tells neither how deep it stands nor, once another comes before it, its number.
    markdown: once(({ listStart: _, ...block }) =>
      block.listStyleType ? `${block.indent} ${toMarkdown([block])}` : toMarkdown([block]),
    ),
  };
}

interface Line {
  kind: string;
  isOfText: boolean;
  letters: string;
}

/**
 * The same kind of block, and half of the shorter text stands at the begin or the end of the longer one; or the same words,
 * which have become a heading, a quote or an item of a list. Asked for each pair of thousands of blocks.
 */
function areAlike(one: Line, other: Line): boolean {
  const [a, b] = [one.letters, other.letters];
  if (one.kind !== other.kind) return one.isOfText && other.isOfText && a !== '' && a === b;
  const length = Math.min(a.length, b.length);
  const enough = length / 2;
  let start = 0;
  while (start < enough && a.charCodeAt(start) === b.charCodeAt(start)) start++;
  let end = 0;
  while (start + end < enough && a.charCodeAt(a.length - 1 - end) === b.charCodeAt(b.length - 1 - end)) end++;
  return length > 0 && start + end >= enough;
}
