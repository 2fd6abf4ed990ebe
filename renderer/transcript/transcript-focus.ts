/** A moment that the next view of a note is to show; whoever leads there says it just before. */
let pending: { noteId: string; ms: number } | undefined;

export function requestTranscriptFocus(noteId: string, ms: number): void {
  pending = { noteId, ms };
}

export function hasTranscriptFocus(noteId: string): boolean {
  return pending?.noteId === noteId;
}

export function takeTranscriptFocus(noteId: string): number | null {
  if (pending?.noteId !== noteId) return null;
  const { ms } = pending;
  pending = undefined;
  return ms;
}
