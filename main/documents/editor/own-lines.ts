import {
  isBlockElement,
  isRichTextLeaf,
  type RichTextNode,
  type RichTextValue,
} from '#shared/rich-text/value.ts';

/** What a model has written in a document: all else is somebody's who may want it back. */
export class OwnLines {
  readonly #own = new Set<string>();

  /** After each edit of the model. Answers whether it has taken away text of others. */
  follow(before: RichTextValue, after: RichTextValue): boolean {
    const old = linesOf(before);
    const now = linesOf(after);
    // Whoever adds to a line takes nothing away.
    const isThere = (line: string) => now.some((one) => one.startsWith(line) || one.endsWith(line));
    const hasTaken = old.some((line) => !this.#own.has(line) && !isThere(line));
    const known = new Set(old);
    for (const line of now) if (!known.has(line)) this.#own.add(line);
    return hasTaken;
  }
}

function linesOf(nodes: readonly RichTextNode[]): string[] {
  return nodes.flatMap((node) => {
    if (!isRichTextLeaf(node) && node.children.some(isBlockElement)) return linesOf(node.children);
    const line = contentOf(node).trim();
    return line === '' ? [] : [line];
  });
}

/** Letters, and what stands for content without any: a picture's address, a formula's source. */
function contentOf(node: RichTextNode): string {
  if (isRichTextLeaf(node)) return node.text;
  return `${node.url ?? node.texExpression ?? ''}${node.children.map(contentOf).join('')}`;
}
