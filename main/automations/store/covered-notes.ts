/*
 * Decides which notes an automation's scope covers, and answers it both ways: the automations for
 * a note, and the latest notes for a scope. Both go through coversNote, so they can't disagree
 * about what is covered. The notes for a scope come from a limited look at recent ones, optionally
 * narrowed to those with a summary.
 */
import { DatabaseService } from '#main/notes/database-service.ts';
import type { AutomationScope } from '#shared/automations/program.ts';
import type { Automation } from '#shared/automations/runs.ts';
import { findDisplayComponentByType } from '#shared/notes/component-order.ts';
import { getNoteComponentPlainText } from '#shared/notes/component-text.ts';
import type { LectureNote } from '#shared/notes/lecture-note.ts';
import { TEST_NOTE_SCAN, TEST_NOTES } from '../constants.ts';
import { listAutomations } from './automations.ts';

type Place = Pick<LectureNote, 'channel_id'>;

export async function coversNote(
  scope: AutomationScope | undefined,
  { channel_id }: Place,
): Promise<boolean> {
  // An automation without a scope counts as personal, which means notes that are in no channel.
  if (!scope || scope.kind === 'personal') return !channel_id;
  if (!channel_id) return false;
  // A lookup that fails gives null, which then matches no workspace: in doubt the note isn't
  // covered.
  const space = await DatabaseService.getInstance()
    .teamspaces.getTeamspaceById(channel_id)
    .catch(() => null);
  return space?.workspace_id === scope.workspaceId;
}

export async function automationsCovering(
  automations: readonly Automation[],
  note: Place,
): Promise<Automation[]> {
  const covering: Automation[] = [];
  for (const automation of automations) {
    if (await coversNote(automation.scope, note)) covering.push(automation);
  }
  return covering;
}

export async function automationsForNote(noteId: string): Promise<Automation[]> {
  const note = await DatabaseService.getInstance().lectureNotes.getLectureNoteById(noteId);
  return note ? automationsCovering(listAutomations(), note) : [];
}

export interface NoteChoice {
  readonly id: string;
  /** Empty for a note without one. */
  readonly title: string;
}

/** The latest notes that a scope covers. */
export const scopeNotes = (scope: AutomationScope, limit: number): Promise<NoteChoice[]> =>
  chooseNotes(scope, limit * 3, limit, async () => true);

/** Those on which an automation can be tried: there is a summary to work with. */
export const testNotes = (scope: AutomationScope): Promise<NoteChoice[]> =>
  chooseNotes(scope, TEST_NOTE_SCAN, TEST_NOTES, async (noteId) => {
    const { noteComponents } = DatabaseService.getInstance();
    const summaries = await noteComponents.getNoteComponentsByType(noteId, 'summary');
    const summary = findDisplayComponentByType(summaries, 'summary');
    return Boolean(summary && getNoteComponentPlainText(summary).trim());
  });

/**
 * Looks only at the latest notes, as many as scanned says, and may return fewer than limit. For
 * scopeNotes with a limit of 5 that is 15 notes; if 2 of them are covered, 2 come back.
 */
async function chooseNotes(
  scope: AutomationScope,
  scanned: number,
  limit: number,
  isFit: (noteId: string) => Promise<boolean>,
): Promise<NoteChoice[]> {
  const chosen: NoteChoice[] = [];
  for (const note of await DatabaseService.getInstance().lectureNotes.getRecentLectureNotes(scanned)) {
    if (chosen.length >= limit) break;
    // The order saves work: the components of a note are read only once its scope fits.
    if (note.id && (await coversNote(scope, note)) && (await isFit(note.id))) {
      chosen.push({ id: note.id, title: note.title ?? '' });
    }
  }
  return chosen;
}
