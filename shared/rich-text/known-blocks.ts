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
  const isFree = (one: number, other: number) => !text[other]?.id && !taken.has(known[one]?.id);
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
      areAlike(known[start + one] as RichTextElement, text[textStart + other] as RichTextElement);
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
  const once = (read: (block: RichTextElement) => string) => {
    const known: string[] = [];
    return (index: number) => {
      known[index] ??= read(blocks[index] as RichTextElement);
      return known[index];
    };
  };
  return {
    content: once((block) => serializeRichTextContentIdentity([block])),
    // An item alone tells neither how deep it stands nor, once another comes before it, its number.
    markdown: once(({ listStart: _, ...block }) =>
      block.listStyleType ? `${block.indent} ${toMarkdown([block])}` : toMarkdown([block]),
    ),
  };
}

/** The same kind of block, and half of the shorter text stands at the begin or the end of the longer one. */
function areAlike(one: RichTextElement, other: RichTextElement): boolean {
  if (one.type !== other.type || one.listStyleType !== other.listStyleType) return false;
  const [longer, shorter] = [lettersOf(one), lettersOf(other)].sort((a, b) => b.length - a.length) as [
    string,
    string,
  ];
  let start = 0;
  while (start < shorter.length && shorter[start] === longer[start]) start++;
  let end = 0;
  while (end < shorter.length - start && shorter.at(-1 - end) === longer.at(-1 - end)) end++;
  return shorter !== '' && (start + end) * 2 >= shorter.length;
}
