/**
 * What the study service keeps of recordings and PDFs, so that a source can also be heard and seen where the note's
 * files are not. The names tell what each piece is.
 */

export function studyClipName(
  noteId: string,
  { startMs, endMs }: { startMs: number; endMs: number },
): string {
  return `clip-${noteId}-${startMs}-${endMs}.aac`;
}

/** With the id of a document for one of several PDFs of a note. */
export function studyPageName(noteId: string, page: number, documentId?: string | null): string {
  return documentId ? `page2-${noteId}_${documentId}_${page}.pdf` : `page-${noteId}-${page}.pdf`;
}

export interface StudyClip {
  readonly name: string;
  readonly startMs: number;
  readonly endMs: number;
}

/** The first clip of the note that holds this moment of its recording. */
export function findStudyClip(
  media: readonly string[],
  noteId: string,
  timeMs: number,
): StudyClip | undefined {
  const start = `clip-${noteId}-`;
  for (const name of media) {
    if (!name.startsWith(start) || !name.endsWith('.aac')) continue;
    const range = /^(\d+)-(\d+)$/.exec(name.slice(start.length, -'.aac'.length));
    if (!range) continue;
    const clip = { name, startMs: Number(range[1]), endMs: Number(range[2]) };
    if (clip.startMs <= timeMs && timeMs < clip.endMs) return clip;
  }
  return undefined;
}
