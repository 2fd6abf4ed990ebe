import { VOID_TAGS } from './ai-html.ts';

/** A top-level element in a text of HTML, found without parsing what is inside. */
export interface HtmlRoot {
  tag: string;
  attributes: Record<string, string>;
  openTag: string;
  start: number;
  /** After its closing tag. */
  end: number;
}

/** One that is never closed reaches to the end, or each of thousands would be looked up to there. */
const TAG = /<(\/?)([a-z][\w:-]*)([^>]*)(?:>|$)/gi;
const ATTRIBUTE = /([\w:-]+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]+)))?/g;

/** An element that is never closed is left out, and so is text between the elements. */
export function parseTopLevelRoots(html: string): HtmlRoot[] {
  const roots: HtmlRoot[] = [];
  let depth = 0;
  let root: HtmlRoot | undefined;
  for (const match of html.matchAll(TAG)) {
    const [openTag, slash, name = '', rest = ''] = match;
    if (!openTag.endsWith('>')) break;
    const end = match.index + openTag.length;
    if (slash) {
      if (depth === 0) continue;
      depth -= 1;
      if (depth === 0 && root) roots.push({ ...root, end });
      continue;
    }
    const tag = name.toLowerCase();
    const found = { tag, attributes: parseAttributes(rest), openTag, start: match.index, end };
    const isSelfClosing = openTag.endsWith('/>') || VOID_TAGS.has(tag);
    if (depth === 0) {
      if (isSelfClosing) roots.push(found);
      else root = found;
    }
    if (!isSelfClosing) depth += 1;
  }
  return roots;
}

export function parseAttributes(text: string): Record<string, string> {
  const attributes: Record<string, string> = {};
  for (const [, name = '', double, single, bare] of text.matchAll(ATTRIBUTE)) {
    attributes[name] = double ?? single ?? bare ?? '';
  }
  return attributes;
}
