/*
 * Drives the two event loggers and the buffer of an AI run against a test library, then reads the
 * files they wrote. The one test is a single sequence that starts with the switch off, turns it on
 * and looks into the folder afterwards. The order of the changes counts, because each diff is
 * taken against the text logged before it.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { createTestLibrary, type TestLibrary } from '#main/notes/test-library.ts';
import {
  CycleLogBuffer,
  logMeetingNotesMainCollabEvent,
  logMeetingNotesRendererCollabEvent,
} from './debug-log.ts';

let library: TestLibrary;
beforeAll(() => {
  library = createTestLibrary();
  vi.spyOn(console, 'log').mockImplementation(() => {});
});
afterEach(() => vi.unstubAllEnvs());
afterAll(() => {
  vi.restoreAllMocks();
  library.remove();
});

const snapshot = (content: string) => ({
  stateVectorBytes: 3,
  rootLength: 1,
  clientIds: [7, 8],
  preview: content,
  content,
});
const change = (noteId: string, content: string, event = 'doc_update') =>
  logMeetingNotesMainCollabEvent({
    event,
    noteId,
    details: { revision: 1, origin: 'main:editor', skipped: undefined },
    doc: () => snapshot(content),
    editor: () =>
      Array.from({ length: 10 }, (_, index) => ({
        type: 'p',
        id: `b${index}`,
        children: [{ text: `line ${index}` }],
      })),
  });

test('a note is written into a log only when somebody asks for it, and never outside the folder of logs', () => {
  const buffer = new CycleLogBuffer();
  buffer.line('secret');
  buffer.flush('note');
  change('note', 'abc');
  expect(existsSync(library.path('logs'))).toBe(false);

  // The calls above left no trace in memory either: `secret` is missing from the buffer's file
  // below, and the next logged `abc` is still an `initial-snapshot`.
  vi.stubEnv('ORVO_MEETING_NOTES_LOG', '1');
  change('../../note', 'abc');
  expect(existsSync(library.path('logs'))).toBe(false);

  change('note', 'abc');
  change('note', 'abXc');
  // With 404 characters the text is over the limit of 400, and `broadcast_update` isn't among the
  // events that write it out regardless.
  change('note', `abXc${'.'.repeat(400)}`, 'broadcast_update');
  logMeetingNotesRendererCollabEvent('note', {
    event: 'collab_connected',
    instanceId: 'i',
    doc: snapshot('abc'),
  });
  buffer.block('TEXT', 'said');
  buffer.flush('note');
  expect(readdirSync(library.path('logs'))).toEqual([
    'meeting-notes-collab-note.log',
    'meeting-notes-note.log',
  ]);
  expect(readFileSync(library.path('logs/meeting-notes-note.log'), 'utf8')).toBe('── TEXT ──\nsaid\n\n');

  // Each entry starts with a timestamp in brackets. The split leaves an empty piece at index 0, so
  // the first entry is `entries[1]`.
  const entries = readFileSync(library.path('logs/meeting-notes-collab-note.log'), 'utf8').split(/^\[\d/m);
  expect(entries[1]).toContain('source=main event=doc_update note=note\nrevision=1 origin="main:editor"\n');
  expect(entries[1]).toContain(
    'clientIds=[7, 8]\ndocPreview "abc"\ndocDiff initial-snapshot\ndocContent:\nabc\n',
  );
  expect(entries[1]).toContain('  [7] <p> id=b7 text="line 7"\n  … (+2 more nodes)\neditorFull:');
  // `abc` and `abXc` share `ab` in front and `c` behind: nothing removed, `X` added at 2.
  expect(entries[2]).toContain('docDiff changedAt=2 removed="" added="X"');
  expect(entries[3]).not.toContain('docContent:');
  expect(entries[4]).toContain('source=renderer event=collab_connected note=note\ninstanceId="i"\n');
});
