/*
 * Encodes short runs of beeps into recordings in a test library and checks whether two recordings
 * of one note become one. Each half is first recorded into a note of its own, then an SQL update
 * puts both under one note and the join runs over all notes. The start times are invented, so
 * which half is the earlier doesn't depend on which was recorded first.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { NoteComponentsRepository } from '#main/notes/components/note-components-repository.ts';
import { createTestLibrary, type TestLibrary } from '#main/notes/test-library.ts';
import { listTranscriptGaps, recordTranscriptGap } from '#main/notes/transcripts/transcript-gaps.ts';
import { getExistingEntries, replaceEntries } from '#main/notes/transcripts/transcript-store.ts';
import { beepChunk, CHUNKS_PER_SECOND, findBeeps } from '../encoding/test-sound.ts';
import { joinAllRecordings } from './joined-recordings.ts';
import { rememberSession } from './recorded-sessions.ts';
import { RecordingArtifactService } from './recording-artifacts.ts';
import { findCanonicalRecordingFile } from './recording-file.ts';

let library: TestLibrary;

beforeEach(async () => {
  library = createTestLibrary();
  await library.addNote('note');
  await library.addNote('elsewhere');
});
afterEach(() => library.remove());

async function record(noteId: string, seconds: number, startedAt: number): Promise<void> {
  const service = new RecordingArtifactService();
  const started = await service.startRecording(noteId);
  if (!started) throw new Error('The recording did not start');
  const id = await service.ensureComponent(noteId, started.startResult);
  await rememberSession(String(id), { startedAt, startMs: started.offsetMs }, { isFirst: true });
  for (let index = 0; index < seconds * CHUNKS_PER_SECOND; index++) void service.addChunk(beepChunk(index));
  await service.stopRecording();
}

/** As when another device's arrives. */
const bring = () => library.database.exec("UPDATE note_components SET note_id = 'note'");

const line = (createdAt: number, start: number, text: string) => ({
  ...{ createdAt, relativeStart: start },
  segments: [{ start, end: start + 900, text }],
});

test('two halves that each began at nought follow each other, with their lines and gaps', async () => {
  const [first, second] = [1_800_000_000_000, 1_800_000_600_000];
  // The later half goes into 'note' itself: its file name and sessions then show it to be this
  // device's own, without which the pair would be left apart.
  await record('note', 2, second);
  await record('elsewhere', 3, first);
  const gap = { noteId: 'note', startMs: 500, endMs: 9000, wait: null };
  await recordTranscriptGap({ ...gap, sessionId: `standard-${second}`, wallClockBaseMs: second });
  await replaceEntries('note', [
    line(second, 0, 'four'),
    line(first, 0, 'one'),
    line(first + 1000, 1000, 'two'),
    line(first + 2000, 2000, 'three'),
  ]);
  bring();
  await joinAllRecordings();

  const beeps = findBeeps((await findCanonicalRecordingFile('note')) ?? '');
  // The earlier half's three seconds fill 3024 ms of the encoded file. The ten minutes between the
  // two starts are not kept as silence.
  const movedMs = 3024;
  for (const [index, expected] of [0, 1000, 2000, movedMs, movedMs + 1000].entries())
    expect(Math.abs(Number(beeps[index]) - expected)).toBeLessThan(100);
  expect((await getExistingEntries('note')).flatMap(({ segments = [] }) => segments)).toMatchObject([
    { start: 0, text: 'one' },
    { start: 1000, text: 'two' },
    { start: 2000, text: 'three' },
    { start: movedMs, text: 'four' },
  ]);
  const [recording, ...others] = await new NoteComponentsRepository().getNoteComponentsByType(
    'note',
    'recording',
  );
  expect(others).toEqual([]);
  // The gap moves from 500 to 3524 while its base falls by 3024, so base plus start still names
  // the same moment, 500 ms after the second start.
  expect(await listTranscriptGaps('note')).toMatchObject([
    { componentId: recording?.id, startMs: movedMs + 500, wallClockBaseMs: second - movedMs },
  ]);
});

test('two recordings of the same minutes stay two', async () => {
  // This one runs from 1000 to about 3000 and the other from 0 to about 3000, counted from the
  // same moment. They share some 2000 ms, more than the 500 that two halves may overlap.
  await record('note', 2, 1_800_000_001_000);
  await record('elsewhere', 3, 1_800_000_000_000);
  bring();
  await joinAllRecordings();
  expect(await new NoteComponentsRepository().getNoteComponentsByType('note', 'recording')).toHaveLength(2);
});
