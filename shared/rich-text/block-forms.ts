import type { RichTextElement, RichTextValue } from './value.ts';

/** Compares texts block by block, each block as it is stored. */

type Blocks = ReadonlyMap<string, { readonly block: RichTextElement; readonly form: string }>;

/** Without an id, which only texts of other programs lack, a block is known by its place. */
const readBlocks = (text: RichTextValue): Blocks =>
  new Map(text.map((block, index) => [block.id ?? String(index), { block, form: JSON.stringify(block) }]));

/** How many letters stand between what both begin and end with. */
function distanceOf(one: string, other: string): number {
  if (one === other) return 0;
  const shorter = Math.min(one.length, other.length);
  let start = 0;
  while (start < shorter && one[start] === other[start]) start++;
  let end = 0;
  while (end < shorter - start && one.at(-1 - end) === other.at(-1 - end)) end++;
  return one.length + other.length - 2 * (start + end);
}

/** How much of a text another one lacks, whatever was added. */
export function countMissing(text: RichTextValue, other: RichTextValue): number {
  const others = readBlocks(other);
  return [...readBlocks(text)].reduce((sum, [id, { form }]) => {
    const otherForm = others.get(id)?.form ?? '';
    return sum + Math.max(0, (distanceOf(form, otherForm) + form.length - otherForm.length) / 2);
  }, 0);
}
