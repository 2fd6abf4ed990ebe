import { alignLists } from './align-lists.ts';
import {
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
      found.set(textStart + other, { ...was, ...is, id: was.id ?? createId() });
    }
    [start, textStart] = [end + 1, textEnd + 1];
  }
  return text.map((block, index) => (block.id ? block : (found.get(index) ?? { ...block, id: createId() })));
}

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
      (block): Line => ({ kind: `${block.type} ${block.listStyleType}`, letters: lettersOf(block) }),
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
  letters: string;
}

/**
 * The same kind of block, and half of the shorter text stands at the begin or the end of the longer one. Asked for each
 * pair of thousands of blocks.
 */
function areAlike(one: Line, other: Line): boolean {
  if (one.kind !== other.kind) return false;
  const [a, b] = [one.letters, other.letters];
  const length = Math.min(a.length, b.length);
  const enough = length / 2;
  let start = 0;
  while (start < enough && a.charCodeAt(start) === b.charCodeAt(start)) start++;
  let end = 0;
  while (start + end < enough && a.charCodeAt(a.length - 1 - end) === b.charCodeAt(b.length - 1 - end)) end++;
  return length > 0 && start + end >= enough;
}
