const STORAGE_KEY = 'orvo.notRecordedByThemselves';
/** Meetings are soon over; the list doesn't have to remember them for ever. */
const MOST_REMEMBERED = 100;

function read(): string[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '[]');
    return Array.isArray(stored) ? stored : [];
  } catch {
    return [];
  }
}

/** Whether the note's meeting may be recorded without a press. */
export const mayAutoRecordHere = (noteId: string): boolean => !read().includes(noteId);

export function turnAutoRecordOff(noteId: string): void {
  const others = read().filter((id) => id !== noteId);
  localStorage.setItem(STORAGE_KEY, JSON.stringify([noteId, ...others].slice(0, MOST_REMEMBERED)));
}
