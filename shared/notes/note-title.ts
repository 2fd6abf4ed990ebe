/** What the interface calls a new note. A note that still has one of these titles was named by nobody. */
export const DEFAULT_NOTE_TITLES = ['New note', '새 노트', 'Neue Notiz'] as const;

/** For a note without a title where no interface text stands for one. */
export const FALLBACK_NOTE_TITLE = DEFAULT_NOTE_TITLES[0];

export function noteTitleOrFallback(
  title: string | null | undefined,
  fallback: string = FALLBACK_NOTE_TITLE,
): string {
  return title?.trim() || fallback;
}

/** As screens show it; `untitled` is their own text for a note without a title. */
export function getNoteDisplayName(title: string | null | undefined, untitled?: string): string {
  return noteTitleOrFallback(title, untitled);
}

export function isUnnamedNoteTitle(title: string | null | undefined): boolean {
  const trimmed = title?.trim();
  return !trimmed || DEFAULT_NOTE_TITLES.some((given) => given === trimmed);
}
