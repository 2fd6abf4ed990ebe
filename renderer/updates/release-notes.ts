import type { ReleaseNotesEntry } from '#bridge/contract/update.ts';

/** Headings by which notes are sorted, and what each may be called. */
const KINDS = {
  added: ['added', 'new'],
  improved: ['improved', 'changed'],
  fixed: ['fixed'],
} as const;

export type ReleaseNotesKind = keyof typeof KINDS;

export interface ReleaseNotesSection {
  kind: ReleaseNotesKind;
  items: string[];
}

export interface ParsedReleaseNotes {
  /** By kind, in the order in which each kind comes first. */
  sections: ReleaseNotesSection[];
  /** What belongs to no section. */
  extraMarkdown: string;
}

const HEADING = /^\s{0,3}#{1,6}\s/;
const ITEM = /^\s*[-*+]\s+(.*)$/;

/** "### Fixed", also "## **Fixed:**" */
function kindOf(line: string): ReleaseNotesKind | undefined {
  if (!HEADING.test(line)) return undefined;
  const name = line
    .replace(/[#*_:]/g, '')
    .trim()
    .toLowerCase();
  return (Object.keys(KINDS) as ReleaseNotesKind[]).find((kind) =>
    (KINDS[kind] as readonly string[]).includes(name),
  );
}

export function parseReleaseNotes(body: string): ParsedReleaseNotes {
  const sections: ReleaseNotesSection[] = [];
  const extra: string[] = [];
  let current: ReleaseNotesSection | undefined;
  for (const line of body.split(/\r?\n/)) {
    const kind = kindOf(line);
    if (kind) {
      current = sections.find((section) => section.kind === kind);
      if (!current) {
        current = { kind, items: [] };
        sections.push(current);
      }
      continue;
    }
    if (current) {
      const { items } = current;
      const item = ITEM.exec(line)?.[1];
      if (item !== undefined) {
        items.push(item.trim());
        continue;
      }
      if (line.trim() === '') continue;
      if (!HEADING.test(line) && items.length > 0) {
        items.push(`${items.pop()} ${line.trim()}`);
        continue;
      }
      current = undefined;
    }
    extra.push(line);
  }
  return {
    sections: sections.filter(({ items }) => items.length > 0),
    extraMarkdown: extra.join('\n').trim(),
  };
}

/** In the language of the interface, or at least in one that its readers know: "zh" for "zh-Hant". */
export function localizedReleaseNotes(
  { body, localizedBodies }: Pick<ReleaseNotesEntry, 'body' | 'localizedBodies'>,
  language: string,
): string {
  const code = language.toLowerCase();
  return localizedBodies?.[code] ?? localizedBodies?.[code.split('-')[0] ?? code] ?? body;
}
