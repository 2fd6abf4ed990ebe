import { NoteComponentsRepository } from '#main/notes/components/note-components-repository.ts';
import type { NoteComponentRow } from '#shared/notes/note-component.ts';
import { parsePlainObject } from '#shared/plain-object.ts';
import { timeAfterRemovedAudio } from '#shared/transcript/removed-audio.ts';

/** One stretch of a recording file: it was recorded in one go. */
export interface RecordedSession {
  /** Epoch milliseconds. */
  readonly startedAt: number;
  /** Where its sound begins in the file. */
  readonly startMs: number;
}

type Recording = Pick<NoteComponentRow, 'metadata' | 'title'>;

/**
 * When the sound of a recording was made. All devices of a note must know: only so can they tell two halves of a lecture
 * from two recordings of the same one. Empty for sound that came from a file.
 */
export function readSessions({ metadata, title }: Recording): RecordedSession[] {
  const { sessions } = parsePlainObject(metadata) ?? {};
  if (Array.isArray(sessions)) {
    const isWhole = (session: Partial<RecordedSession> | null) =>
      Number.isFinite(session?.startedAt) && Number.isFinite(session?.startMs);
    return sessions.filter(isWhole);
  }
  // Recorders that don't write it down have at least named the file after its beginning.
  const startedAt = Number(/^recording_.+_(\d{13})\.\w+$/.exec(title)?.[1]);
  return startedAt ? [{ startedAt, startMs: 0 }] : [];
}

/** Else they are only guessed. */
export const hasSessions = ({ metadata }: Pick<Recording, 'metadata'>): boolean =>
  Array.isArray(parsePlainObject(metadata)?.sessions);

export function withSessions(metadata: string | null, sessions: readonly RecordedSession[]): string {
  return JSON.stringify({ ...parsePlainObject(metadata), sessions });
}

/**
 * A recording that was cut or joined names how many bytes the one had that it was made of. Whoever has a longer one of that has
 * recorded on without being heard.
 */
export const withSourceBytes = (metadata: string | null, sourceBytes: number): string =>
  JSON.stringify({ ...parsePlainObject(metadata), sourceBytes });

/** Never fails: the recording itself goes on. */
export async function rememberSession(
  componentId: string,
  session: RecordedSession,
  { isFirst }: { readonly isFirst: boolean },
): Promise<void> {
  try {
    const components = new NoteComponentsRepository();
    const component = await components.getNoteComponentById(componentId);
    if (!component) return;
    const earlier = isFirst ? [] : readSessions(component);
    const metadata = withSessions(component.metadata, [...earlier, session]);
    await components.updateNoteComponent(componentId, { metadata });
  } catch (error) {
    console.error('[Recording] The note doesn’t know when its sound was made:', error);
  }
}

/** The recording lost this stretch: what was recorded after it has moved up. */
export async function moveSessionsForRemovedAudio(
  componentId: string,
  { startMs, endMs }: { readonly startMs: number; readonly endMs: number },
  sourceBytes: number,
): Promise<void> {
  const components = new NoteComponentsRepository();
  const component = await components.getNoteComponentById(componentId);
  if (!component) return;
  let metadata = withSourceBytes(component.metadata, sourceBytes);
  if (hasSessions(component)) {
    const moved = readSessions(component).map((session) => ({
      ...session,
      startMs: timeAfterRemovedAudio(session.startMs, startMs, endMs),
    }));
    metadata = withSessions(metadata, moved);
  }
  await components.updateNoteComponent(componentId, { metadata });
}
