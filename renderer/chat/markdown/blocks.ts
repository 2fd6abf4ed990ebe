import { parseMarkdownIntoBlocks } from 'streamdown';
import { isTooMuchToDraw } from '#renderer/kit/sound-markdown.ts';

/** Each part takes a millisecond or two, however short it is. */
const MOST_ALONE = 300;
const IN_A_GROUP = 50;

/** The parts of an answer, each of which is drawn by itself. Of a very long one those behind the first come in groups. */
export function blocksOf(markdown: string): string[] {
  // Dividing it would take as long as drawing it.
  if (isTooMuchToDraw(markdown)) return [markdown];
  const blocks = parseMarkdownIntoBlocks(markdown);
  const parts = blocks.slice(0, MOST_ALONE);
  for (let at = MOST_ALONE; at < blocks.length; at += IN_A_GROUP) {
    parts.push(blocks.slice(at, at + IN_A_GROUP).join(''));
  }
  return parts;
}
