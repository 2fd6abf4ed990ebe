import { safeLinkAddress } from '#renderer/editor/safe-address.ts';

/** An article of the wiki that an answer names. */
export interface WikiCitation {
  /** From the wiki's folder. */
  path: string;
  title: string;
}

const LINK = String.raw`\[([^[\]]+)\]\(((?!https?:\/\/)[^\s()]+\.md)\)`;
const links = () => new RegExp(LINK, 'g');

/** Each article once, in the order in which the answer names them. */
export function extractWikiCitations(markdown: string): WikiCitation[] {
  const citations = new Map<string, WikiCitation>();
  for (const [, title = '', href = ''] of markdown.matchAll(links())) {
    const path = normalizeWikiCitationPath(href);
    if (path && !citations.has(path)) citations.set(path, { path, title });
  }
  return [...citations.values()];
}

export function normalizeWikiCitationPath(href: string): string | undefined {
  const segments: string[] = [];
  for (const segment of decoded(href).split('/')) {
    if (segment === '..') segments.pop();
    else if (segment !== '' && segment !== '.') segments.push(segment);
  }
  return segments.join('/') || undefined;
}

function decoded(href: string): string {
  try {
    return decodeURI(href);
  } catch {
    return href;
  }
}

const BETWEEN = String.raw`[\s,;·|&/]*(?:(?:and|und|et|y|e|및|와|과)\s+)?`;
/** Links to articles at the end of a line, with what joins and closes them. */
const TRAILING_RUN = new RegExp(String.raw`\(?(?:${LINK}${BETWEEN})+\)?[.。]?\s*$`);
const CUE =
  '(?:sources?|references?|see(?: also)?|from|출처|참고(?: 문서)?|근거|quellen?|siehe(?: auch)?|fuentes?|fonti?|出典|参考|来源|來源)';
/** "Sources:" behind a sentence, which it keeps. */
const TRAILING_CUE = new RegExp(
  String.raw`(^|[.!?。．]["')\]]?\s+|\s[-–—]\s*)[*_]*${CUE}[*_]*\s*[:：][*_]*\s*$`,
  'i',
);
const CUE_LINE = new RegExp(String.raw`^\s*(?:#{1,6}\s*|[-*]\s+)?[*_]*${CUE}[*_]*\s*[:：]?[*_]*\s*$`, 'i');
const CITATION_LINE = new RegExp(
  String.raw`^\s*(?:[-*+]\s+|\d+[.)]\s+)?\(?(?:${LINK}${BETWEEN})+\)?[.。]?\s*$`,
);

/** Of the end of a line only so much is looked at: the time for it grows with the square. */
const LONGEST_RUN = 2000;

const isCitationLine = (line = '') => line.length <= LONGEST_RUN && CITATION_LINE.test(line);

function withoutTrailingLinks(line: string): string {
  const start = Math.max(line.length - LONGEST_RUN, 0);
  const run = TRAILING_RUN.exec(line.slice(start));
  if (!run) return line;
  const before = line.slice(0, start + run.index);
  if (TRAILING_CUE.test(before))
    return before
      .replace(TRAILING_CUE, '$1')
      .replace(/\s[-–—]\s*$/, '')
      .trimEnd();
  // Inside a running sentence they belong to it.
  return /[.!?。．]["')\]]?\s+$/.test(before) ? before.trimEnd() : line;
}

/** The articles stand below the answer, as buttons: what lists them at its end goes. */
export function stripTrailingWikiCitations(markdown: string): string {
  const lines: (string | undefined)[] = markdown.split('\n').map(withoutTrailingLinks);
  const isBlank = (line: string | undefined) => line === undefined || line.trim() === '';
  for (const [place, line] of lines.entries()) {
    if (line === undefined || !CUE_LINE.test(line)) continue;
    let hasCitations = false;
    for (let next = place + 1; next < lines.length; next++) {
      const below = lines[next];
      if (isBlank(below)) continue;
      if (!isCitationLine(below)) break;
      lines[next] = undefined;
      hasCitations = true;
    }
    if (hasCitations) lines[place] = undefined;
  }
  for (let place = lines.length - 1; place >= 0; place--) {
    const line = lines[place];
    if (isBlank(line)) continue;
    if (!isCitationLine(line)) break;
    lines[place] = undefined;
  }
  return lines
    .filter((line) => line !== undefined)
    .join('\n')
    .trimEnd();
}

/** A link into the wiki's folder leads nowhere in a chat: its text stays. */
export const stripNonWebLinks = (markdown: string): string =>
  markdown.replace(/(?<!!)\[([^[\]]+)\]\(([^\s()]+)\)/g, (link, text: string, href: string) =>
    /^(?:https?|mailto):/i.test(href) && safeLinkAddress(href) ? link : text,
  );
