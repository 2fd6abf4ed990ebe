/*
 * Turns the evidence of questions into a work list: stretches of recordings to cut as clips, and
 * single pages of PDFs. Questions are flattened to their evidence first; planClips and planPages
 * then each pick the kind they handle and drop the rest. Nothing is read from disk here, so a
 * planned clip may reach past the end of its recording.
 */
import type { StudyEvidence, StudyQuestion } from '#shared/study/study-records.ts';
import { CLIP_LEAD_MS, CLIP_TAIL_MS, MAX_CLIP_MS } from './constants.ts';

/** Which parts of recordings and PDFs a quiz points to. */

export interface PlannedClip {
  readonly noteId: string;
  readonly startMs: number;
  readonly endMs: number;
}

export interface PlannedPage {
  readonly noteId: string;
  /** Null for the only PDF of a note. */
  readonly documentId: string | null;
  /** Counted from 1. */
  readonly page: number;
}

export const evidenceOf = (questions: readonly StudyQuestion[]): StudyEvidence[] =>
  questions.flatMap(({ evidence }) => evidence ?? []);

/** Moments near each other share a clip. */
export function planClips(evidence: readonly StudyEvidence[]): PlannedClip[] {
  const moments = new Map<string, number[]>();
  for (const { kind, note_id, start_ms } of evidence) {
    if (kind !== 'transcript' || typeof start_ms !== 'number') continue;
    moments.set(note_id, [...(moments.get(note_id) ?? []), start_ms]);
  }
  return [...moments.keys()].sort().flatMap((noteId) =>
    mergeWindows(moments.get(noteId) ?? []).flatMap(({ startMs, endMs }) => {
      // A merged window of 700,000 ms is cut into ceil(700,000 / 300,000) = 3 pieces, the last of
      // 100,000 ms.
      const starts = Array.from(
        { length: Math.ceil((endMs - startMs) / MAX_CLIP_MS) },
        (_, piece) => startMs + piece * MAX_CLIP_MS,
      );
      return starts.map((start) => ({
        noteId,
        startMs: start,
        endMs: Math.min(endMs, start + MAX_CLIP_MS),
      }));
    }),
  );
}

function mergeWindows(moments: readonly number[]): { startMs: number; endMs: number }[] {
  const windows: { startMs: number; endMs: number }[] = [];
  // Moments at 20,000 and 45,000 ms give windows of 10,000–50,000 and 35,000–75,000, which overlap
  // and become 10,000–75,000. Thanks to the sorting, the later moment also has the later end.
  for (const moment of moments.toSorted((one, other) => one - other)) {
    const startMs = Math.max(0, moment - CLIP_LEAD_MS);
    const endMs = moment + CLIP_TAIL_MS;
    const last = windows.at(-1);
    if (last && startMs <= last.endMs) last.endMs = endMs;
    else windows.push({ startMs, endMs });
  }
  return windows;
}

export function planPages(evidence: readonly StudyEvidence[]): PlannedPage[] {
  const pages = new Map<string, PlannedPage>();
  for (const { kind, note_id: noteId, document_id, page } of evidence) {
    if (kind !== 'pdf' || !page || page < 1) continue;
    const documentId = document_id ?? null;
    // The key makes a page that several questions point to come once.
    pages.set(JSON.stringify([noteId, documentId, page]), { noteId, documentId, page });
  }
  return [...pages.values()];
}
