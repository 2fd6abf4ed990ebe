import { markdownToRichTextValue } from './markdown.ts';
import { rewriteOutsideCode } from './markdown-math.ts';
import { findAddresses } from './markdown-text-links.ts';
import type { RichTextNode, RichTextValue } from './value.ts';

/** What nobody writes who doesn't mean markdown. In "x**2**n" the stars are a power. */
const MARKED = /(?<![a-z\d])\*\*(?=[^\s*])[^*\n]*[^\s*]\*\*(?![a-z\d])|\[[^[\]\n]+\]\(https?:\/\/[^\s)]+\)/i;

export function isMarkdownText(text: string): boolean {
  return MARKED.test(text);
}

/** A long text is read in pieces of about so many lines. */
const PIECE = 100;

interface Section {
  isMarkdown: boolean;
  lines: string[];
}

/**
 * Text that somebody copied from elsewhere. Only whole lines of markdown mean what markdown means: headings, lists,
 * fenced code and tables. In any other line stars, dollars and the like are signs of the text itself, unless the text
 * says by its bold words or its links that all of it is markdown.
 *
 * It is to be read piece by piece; there is always one.
 */
export function pastedTextPieces(text: string): (() => RichTextValue)[] {
  const pieces: Section[][] = [[]];
  let length = 0;
  for (const section of findSections(splitLines(text), isMarkdownText(text))) {
    if (length >= PIECE) {
      pieces.push([]);
      length = 0;
    }
    pieces.at(-1)?.push(section);
    length += section.lines.length;
  }
  return pieces.map((sections) => () => sections.flatMap(readSection));
}

function readSection({ isMarkdown, lines }: Section): RichTextValue {
  if (isMarkdown) return markdownToRichTextValue(rewriteOutsideCode(lines.join('\n'), keepProducts));
  return lines.map((line) => ({ type: 'p', children: textWithLinks(line) }));
}

function findSections(lines: readonly string[], isAllMarkdown: boolean): Section[] {
  const sections: Section[] = [];
  const add = (isMarkdown: boolean, added: readonly string[], canBegin = !isMarkdown) => {
    const last = sections.at(-1);
    // What belongs together, such as a numbered list, is read together; text can be cut anywhere.
    const joins = last?.isMarkdown === isMarkdown && (!canBegin || last.lines.length < PIECE);
    if (last && joins) last.lines.push(...added);
    else sections.push({ isMarkdown, lines: [...added] });
  };
  for (let index = 0; index < lines.length; ) {
    const end = endOfMarkdown(lines, index);
    if (end === index && isAllMarkdown) {
      const next = Math.max(index + 1, endOfQuote(lines, index), endOfFormula(lines, index));
      // Each line stays one, as in other texts.
      add(true, ['', ...lines.slice(index, next).map((line) => line.trim()), ''], true);
      index = next;
      continue;
    }
    if (end === index) {
      add(false, [lines[index++] as string]);
      continue;
    }
    // Blank lines only part what is markdown from the text around it.
    for (let last = sections.at(-1); last && !last.isMarkdown; last = sections.at(-1)) {
      while (last.lines.at(-1)?.trim() === '') last.lines.pop();
      if (last.lines.length > 0) break;
      sections.pop();
    }
    add(true, lines.slice(index, end));
    index = end;
    while (index < lines.length && lines[index]?.trim() === '') add(true, [lines[index++] as string]);
  }
  return sections;
}

/** The text letter by letter, a paragraph for each line. */
export function literalTextToRichText(text: string): RichTextValue {
  return splitLines(text).map((line) => ({ type: 'p', children: [{ text: line }] }));
}

/** The break at the end of a copied line begins no new one. */
export function splitLines(text: string): string[] {
  return text.replace(/(?:\r\n?|\n)$/, '').split(/\r\n?|\n/);
}

const HEADING = /^ {0,3}#{1,6}[ \t]+\S/;
const FENCE = /^\s*(`{3,}|~{3,})[^`]*$/;
const LIST_ITEM = /^\s*(?:[-*+]|\d{1,9}[.)])[ \t]+\S/;
const INDENTED = /^(?: {2}|\t)\s*\S/;
const TABLE_RULE = /^\s*(?:\|\s*)?:?-+:?\s*(?:\|\s*:?-+:?\s*)*(?:\|\s*)?$/;

/** Where the markdown that begins at a line ends; that line itself when it is none. */
function endOfMarkdown(lines: readonly string[], start: number): number {
  const line = lines[start] as string;
  if (HEADING.test(line)) return start + 1;
  if (FENCE.test(line)) return endOfFence(lines, start);
  if (LIST_ITEM.test(line)) return endOfList(lines, start);
  return endOfTable(lines, start);
}

function endOfFence(lines: readonly string[], start: number): number {
  const marker = FENCE.exec(lines[start] as string)?.[1] as string;
  const end = lines.findIndex((line, index) => {
    const text = line.trim();
    return index > start && text.startsWith(marker) && text === (marker[0] as string).repeat(text.length);
  });
  return end < 0 ? start : end + 1;
}

function endOfList(lines: readonly string[], start: number): number {
  let end = start + 1;
  for (let index = end; index < lines.length; index++) {
    const line = lines[index] as string;
    if (line.trim() === '') continue;
    if (!LIST_ITEM.test(line) && !INDENTED.test(line)) break;
    if (FENCE.test(line)) index = Math.max(index, endOfFence(lines, index) - 1);
    end = index + 1;
  }
  return end;
}

function endOfQuote(lines: readonly string[], start: number): number {
  let end = start;
  while (lines[end]?.startsWith('>')) end++;
  return end;
}

function endOfFormula(lines: readonly string[], start: number): number {
  if (lines[start]?.trim() !== '$$') return start;
  return lines.findIndex((line, index) => index > start && line.trim() === '$$') + 1;
}

function endOfTable(lines: readonly string[], start: number): number {
  const rule = lines[start + 1] ?? '';
  if (!lines[start]?.includes('|') || !rule.includes('|') || !TABLE_RULE.test(rule)) return start;
  let end = start + 2;
  while (lines[end]?.includes('|')) end++;
  return end;
}

/** "3*4*5" in an item of a list is a product, not an emphasis. */
function keepProducts(markdown: string): string {
  return markdown.replace(/(?<=[\p{L}\p{N}])\*(?=[\p{L}\p{N}])|(?<=\d)\*\*(?=\d)/gu, (stars) =>
    stars.replaceAll('*', '\\*'),
  );
}

export function textWithLinks(line: string): RichTextNode[] {
  const nodes: RichTextNode[] = [];
  let position = 0;
  for (const { index, text, url } of findAddresses(line)) {
    nodes.push({ text: line.slice(position, index) }, { type: 'a', url, children: [{ text }] });
    position = index + text.length;
  }
  return [...nodes, { text: line.slice(position) }];
}
