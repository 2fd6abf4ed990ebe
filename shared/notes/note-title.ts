/** What the interface calls a new note. A note that still has one of these titles was named by nobody. */
export const DEFAULT_NOTE_TITLES: readonly string[] = ['New note', '새 노트', 'Neue Notiz'];

export function noteTitleOrFallback(title: string | null | undefined, fallback = 'New note'): string {
  return title?.trim() || fallback;
}

export function isUnnamedNoteTitle(title: string | null | undefined): boolean {
  const trimmed = title?.trim();
  return !trimmed || DEFAULT_NOTE_TITLES.includes(trimmed);
}
