import { foldSearchText } from '#shared/texts/folded-text.ts';
import type { TeamspaceTree } from './account-notes.ts';
import type { NoteNode, SidebarTreeNode } from './tree-model.ts';
import { toTypedLetters } from './typed-letters.ts';

export interface NotePathEntry {
  node: NoteNode;
  /** What the note lies in, from the top down. */
  folderSegments: readonly string[];
  /** The same and the stored title, as a query is compared with them. */
  pathLower: readonly string[];
}

export interface SearchEntry extends NotePathEntry {
  hasTranscript: boolean;
  hasSlides: boolean;
}

interface PersonalNotes {
  nodes: readonly SidebarTreeNode[];
  noteIdsWithTranscript: ReadonlySet<string>;
  noteIdsWithSlides: ReadonlySet<string>;
}

/** The most notes that a search lists. */
export const MAX_VISIBLE_NOTES = 50;

/** All notes of a forest in its order, each with the way to it. */
export function buildNotePathIndex(
  nodes: readonly SidebarTreeNode[],
  above: readonly string[] = [],
): NotePathEntry[] {
  const entries: NotePathEntry[] = [];
  const add = (forest: readonly SidebarTreeNode[], folderSegments: readonly string[], lower: string[]) => {
    for (const node of forest) {
      if (node.type === 'note') {
        entries.push({ node, folderSegments, pathLower: [...lower, foldSearchText(node.name)] });
      } else if (node.children.length > 0) {
        add(node.children, [...folderSegments, node.name], [...lower, foldSearchText(node.name)]);
      }
    }
  };
  add(nodes, above, above.map(foldSearchText));
  return entries;
}

/** Personal notes first, then those of each team space. */
export function buildSidebarSearchIndex(
  personal: PersonalNotes,
  teamspaces: readonly (Pick<TeamspaceTree, 'nodes' | 'space'> &
    Partial<Pick<TeamspaceTree, 'noteIdsWithTranscript' | 'noteIdsWithSlides'>> & {
      accountEmail?: string;
    })[],
): SearchEntry[] {
  const withMarks = (
    entries: NotePathEntry[],
    transcripts: ReadonlySet<string>,
    slides: ReadonlySet<string>,
  ): SearchEntry[] =>
    entries.map((entry) =>
      Object.assign(entry, {
        hasTranscript: transcripts.has(entry.node.originalId),
        hasSlides: slides.has(entry.node.originalId),
      }),
    );
  return [
    withMarks(buildNotePathIndex(personal.nodes), personal.noteIdsWithTranscript, personal.noteIdsWithSlides),
    ...teamspaces.map(({ nodes, space, accountEmail, noteIdsWithTranscript, noteIdsWithSlides }) =>
      withMarks(
        buildNotePathIndex(nodes, accountEmail ? [accountEmail, space.name] : [space.name]),
        new Set(noteIdsWithTranscript),
        new Set(noteIdsWithSlides),
      ),
    ),
  ].flat();
}

/** The words of a query; none when it is blank. A slash parts them too, so that a path can be typed. */
export function parseNoteQuery(text: string): string[] {
  return foldSearchText(text)
    .split(/[\s/]+/)
    .filter(Boolean);
}

/** Worked out once for each path, and only when something Korean is looked for. */
const lettersOfPaths = new WeakMap<readonly string[], string>();

function lettersOf(path: readonly string[]): string {
  let letters = lettersOfPaths.get(path);
  if (letters === undefined) {
    letters = toTypedLetters(path.join('\n'));
    lettersOfPaths.set(path, letters);
  }
  return letters;
}

const HANGUL = /[ㄱ-ㅣ가-힣]/;

/** Whether every word stands somewhere in the path, in any order. */
export function matchesNotePath(pathLower: readonly string[], segments: readonly string[]): boolean {
  return segments.every(
    (segment) =>
      pathLower.some((part) => part.includes(segment)) ||
      (HANGUL.test(segment) && lettersOf(pathLower).includes(toTypedLetters(segment))),
  );
}

/** The same for the name of an action or a channel. */
export function matchesAllSegments(text: string, segments: readonly string[]): boolean {
  return matchesNotePath([foldSearchText(text)], segments);
}

/** The first entries that match, in the index's order; all entries match a blank query. */
export function findNotes<Entry extends NotePathEntry>(
  index: readonly Entry[],
  segments: readonly string[],
  limit = MAX_VISIBLE_NOTES,
): Entry[] {
  if (segments.length === 0) return index.slice(0, limit);
  const found: Entry[] = [];
  for (const entry of index) {
    if (!matchesNotePath(entry.pathLower, segments)) continue;
    found.push(entry);
    if (found.length === limit) break;
  }
  return found;
}
