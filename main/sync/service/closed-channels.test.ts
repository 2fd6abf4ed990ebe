/*
 * The tests take a team space, or one note in it, away from a device that is offline and has
 * unsent work there, and check where that work ends up. The setup puts a note by Bob into the
 * cloud. Each test lets it arrive, disconnects, writes through the repositories, changes the
 * cloud, and then reconnects. That order matters: a write before the disconnect could be sent at
 * once, and a cloud change after the reconnect could come too late. The outcome is read mainly
 * through readNotes, which turns the local notes into plain strings.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { RecordingFileResult } from '#main/audio/encoding/live-encoder.ts';
import { readNoteContentHistory } from '#main/notes/components/content-history.ts';
import { LectureNotesRepository } from '#main/notes/library/lecture-notes-repository.ts';
import { TeamspacesRepository } from '#main/notes/spaces/teamspaces-repository.ts';
import { readTrashEntry } from '#main/notes/trash/note-trash-entries.ts';
import { restoreNoteFromTrash } from '#main/notes/trash/note-trash-restore.ts';
import { LiveTranscript } from '#main/speech/recording/live-transcript.ts';
import { leaveLostNote, takeSoundAlong } from '#main/speech/recording/lost-note.ts';
import type { RecordingSession } from '#main/speech/recording/recording-session.ts';
import type { NoteComponentType } from '#shared/notes/note-component.ts';
import { ANN, createTestDevice, type TestDevice } from './test-device.ts';

const BOB = 'bob@example.com';

let device: TestDevice;
/**
 * One mock serves all the tests, so its calls are cleared after each; otherwise the second mode of
 * the first test would count the call from the first mode too.
 */
const onUnsentKept = vi.fn();

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
  device = await createTestDevice({ onUnsentKept });
  const { sync } = device.cloud;
  sync.addTeamSpace({ id: 'team', name: 'Team', members: [ANN, BOB] });
  const team = { space_id: 'team' };
  sync.write(BOB, 'lecture_notes', 'bobs', { ...team, title: 'Bob’s', lecture_date: '2026-03-02' });
  const component = { ...team, note_id: 'bobs', title: '' };
  // The slides have no content_text, so readNotes shows them as "slides: undefined". They count as
  // one of the two entries that the tests wait for.
  sync.write(BOB, 'note_components', 'bobs slides', { ...component, component_type: 'slides' });
  sync.write(BOB, 'note_components', 'bobs text', {
    ...component,
    component_type: 'meeting_notes',
    content_text: text('By Bob'),
  });
});
afterEach(async () => {
  // The device goes before the console spies do, so what it logs while closing stays silent.
  await device.remove();
  vi.restoreAllMocks();
  onUnsentKept.mockReset();
});

/**
 * Tries the check every 50 ms until it no longer throws, and fails with its last error after 20
 * seconds.
 */
const soon = (check: () => unknown) => vi.waitFor(check, { timeout: 20_000, interval: 50 });
/**
 * Makes the JSON in which a text component keeps its words. The match in readNotes takes them out
 * again up to the next double quote, so words with such a quote in them would come back cut.
 */
const text = (words: string) => JSON.stringify([{ type: 'p', children: [{ text: words }] }]);

function write(note_id: string, component_type: NoteComponentType, content_text: string, metadata = {}) {
  const component = { note_id, component_type, title: component_type, content_text };
  return device.run(() =>
    new LectureNotesRepository().components.createNoteComponent({
      ...component,
      metadata: JSON.stringify(metadata),
    }),
  );
}

/**
 * The sound's name is also the content of its file. "recording: Ann speaks" in readNotes therefore
 * proves that the row still leads to a readable file, and not just that there is a row.
 */
async function record(note_id: string, sound: string): Promise<void> {
  const file = path.join(device.storageRoot, 'recordings', `${sound}.mp3`);
  mkdirSync(path.dirname(file), { recursive: true });
  writeFileSync(file, sound);
  const component = { note_id, component_type: 'recording', title: sound } as const;
  await device.run(() =>
    new LectureNotesRepository().components.createNoteComponentWithFile(component, file),
  );
}

/** All that Ann sees, by the titles of the notes. */
function readNotes(): Promise<Record<string, string[]>> {
  return device.run(async () => {
    const notes = new LectureNotesRepository();
    // The key is the title, with the channel if there is one. Two notes with the same key would
    // show as one, the later replacing the earlier, so titles within a test have to differ.
    const shown: Record<string, string[]> = {};
    for (const { id, title, channel_id } of await notes.getAllLectureNotes()) {
      const components = await notes.components.getNoteComponentsByNoteId(id);
      shown[`${title}${channel_id ? ` in ${channel_id}` : ''}`] = components
        .map(({ component_type, content_text, file }) => {
          // A missing file gives false and falls through to the words, so a recording that has
          // lost its sound shows as "recording: undefined" and fails the comparison.
          const sound = file && existsSync(file.file_path) && readFileSync(file.file_path, 'utf8');
          const words = content_text?.match(/(?<="text":")[^"]*/g)?.join(', ');
          return `${component_type}: ${sound || words}`;
        })
        .sort();
    }
    return shown;
  });
}

test.each(['all notes sync', 'only team notes sync'])(
  'what somebody wrote and recorded offline in a channel that was closed meanwhile is theirs afterwards (%s)',
  async (mode) => {
    const isPersonal = mode === 'all notes sync';
    if (isPersonal) await device.service.claimLocalData();
    else await device.service.ensureTeamspaceSync();
    // Bob's note has to be here before the connection ends, for Ann writes into it below.
    await soon(async () => expect(Object.keys(await readNotes())).toEqual(['Bob’s in team']));
    await device.service.disconnect();

    const note = await device.run(() =>
      new LectureNotesRepository().createLectureNote({
        title: 'Ann’s',
        lecture_date: '2026-03-03',
        channel_id: 'team',
      }),
    );
    await write(note.id, 'meeting_notes', text('By Ann'));
    await record(note.id, 'Ann speaks');
    // The memo hangs on Bob's slides, which don't stay with Ann. Its words are expected below as
    // meeting_notes, since there is no slide left to show them on.
    await write('bobs', 'slide_memo', text('On a slide'), {
      slidesComponentId: 'bobs slides',
      slideIndex: 1,
    });
    await record('bobs', 'Ann asks');
    removeAnn();
    // The unsent work has to outlast a closed store, and the device learns of the closed channel
    // only after it has opened again.
    await device.restart();
    await device.service.autoReconnect();

    // Both notes are without a channel now. The one named after Bob's holds what Ann added and
    // neither his slides nor his text.
    const hers = {
      'Ann’s': ['meeting_notes: By Ann', 'recording: Ann speaks'],
      'Bob’s': ['meeting_notes: On a slide', 'recording: Ann asks'],
    };
    await soon(async () => expect(await readNotes()).toEqual(hers));
    // Two notes were kept, but the callback comes once for both.
    await soon(() => expect(onUnsentKept).toHaveBeenCalledOnce());
    const inCloud = () => device.cloud.sync.rows('note_components').filter(({ space_id }) => !space_id);
    const held = async () => (await device.service.listUnappliedWrites()).items.map(({ reason }) => reason);
    if (isPersonal) {
      // Two components in each of the two notes make four rows without a space.
      await soon(() => expect(inCloud()).toHaveLength(4));
      await soon(async () => expect(await held()).toEqual([]));
    } else {
      // Several writes wait for the same reason. The set leaves open how many there are, but
      // allows no second reason.
      await soon(async () => expect(new Set(await held())).toEqual(new Set(['personal_sync_disabled'])));
      expect(inCloud()).toEqual([]);
    }
    // They stay, also where sync looks at all removed rows once more.
    await device.restart();
    await device.service.autoReconnect();
    // An empty table means that the removals have been worked through. Without this wait the next
    // check could pass before anything had a chance to be removed.
    await soon(async () =>
      expect(await device.store.getAll('SELECT 1 FROM pending_sync_removals')).toEqual([]),
    );
    expect(await readNotes()).toEqual(hers);
    // Taking Bob's rows off this device must not go up as a deletion of them.
    expect(device.cloud.sync.rows('note_components').map(({ id }) => id)).toEqual(
      expect.arrayContaining(['bobs slides', 'bobs text']),
    );
  },
);

/**
 * Sets the space again with Bob as its one member, which closes it to Ann.
 */
const removeAnn = () =>
  device.cloud.sync.teams.setSpace({ id: 'team', name: 'Team', workspace_id: null }, [
    { ...device.cloud.accounts.addUser(BOB), role: 'member' },
  ]);

test.each([true, false])(
  'what was moved there offline is whole among the personal notes again (synced: %s)',
  async (isSynced) => {
    const note = { title: 'Ann’s', lecture_date: '2026-03-03' };
    const { id } = await device.run(() => new LectureNotesRepository().createLectureNote(note));
    await write(id, 'meeting_notes', text('Before'));
    // In one case the cloud already has the note as a personal one; in the other it has not been
    // sent before the move.
    if (isSynced) await device.service.claimLocalData();
    else await device.service.ensureTeamspaceSync();
    // Each {} matches any entry, but the arrays must be equally long, so this waits until both of
    // Bob's components are here.
    await soon(async () => expect(await readNotes()).toMatchObject({ 'Bob’s in team': [{}, {}] }));
    await device.service.disconnect();
    await device.run(() =>
      new TeamspacesRepository(device.store).moveNoteToSpace(id, 'team', device.accountId),
    );
    // Added after the move, so this sound belongs to the team's note from the start, unlike the
    // text, which moved there.
    await record(id, 'Ann speaks');
    removeAnn();
    await device.service.autoReconnect();
    await soon(async () =>
      expect(await readNotes()).toEqual({ 'Ann’s': ['meeting_notes: Before', 'recording: Ann speaks'] }),
    );
    await soon(async () =>
      expect(await device.store.getAll('SELECT 1 FROM pending_sync_removals')).toEqual([]),
    );
    expect(Object.keys(await readNotes())).toEqual(['Ann’s']);
  },
);

test('who still records into a colleague’s note then has all of it in one note', async () => {
  await device.service.claimLocalData();
  await soon(async () => expect(await readNotes()).toMatchObject({ 'Bob’s in team': [{}, {}] }));
  await device.service.disconnect();
  // A segment is 900 long: "First." runs from 0 to 900 and "Last." from 1000 to 1900, so they
  // don't overlap.
  const said = (text: string, start: number) => ({ start, end: start + 900, text });
  const transcript = await device.run(
    () =>
      new LiveTranscript({
        noteId: 'bobs',
        mode: 'standard',
        startedAt: Date.now(),
        appendOffsetMs: 0,
        speakerOffset: 0,
        targetLanguage: null,
        translate: async (segments) => segments,
        isOver: () => false,
        hasToldSpeakers: () => false,
        onSaved() {},
      }),
  );
  await record('bobs', 'Ann speaks');
  await device.run(async () => {
    // The flush saves the first words into Bob's note while offline, so they are unsent work when
    // the channel closes.
    transcript.take([said('First.', 0)]);
    await transcript.flush();
  });
  removeAnn();
  await device.service.autoReconnect();
  // The session must still point to Bob's note when that is gone, so the test goes on only once
  // its row has left the store.
  await soon(async () =>
    expect(await device.store.getAll("SELECT 1 FROM lecture_notes WHERE id = 'bobs'")).toEqual([]),
  );

  const session = { noteId: 'bobs', sharedNote: { title: 'Bob’s' }, transcript } as RecordingSession;
  await device.run(async () => {
    // These words come when their note no longer exists, and before the session has been told so.
    transcript.take([said('Last.', 1000)]);
    await leaveLostNote(session);
    // The final list repeats "First.", which was saved before. It must replace what is there, not
    // be added to it.
    await transcript.finish([said('First.', 0), said('Last.', 1000)]);
    // The file is in the note already.
    await takeSoundAlong(session, {} as RecordingFileResult);
  });
  expect(session.hasLostNote).toBe(true);
  // One note holds everything, with each sentence and the sound once.
  expect(await readNotes()).toEqual({ 'Bob’s': ['recording: Ann speaks', 'transcript: First., Last.'] });
});

test.each([
  ['deleted', { deleted_at: '2026-03-04T10:00:00.000Z' }, false],
  ['moved away', { space_id: 'other' }, true],
  ['closed to her', null, false],
])(
  'what somebody wrote offline into a colleague’s note that was %s meanwhile comes back as a note',
  async (_, change, hasMore) => {
    const { sync } = device.cloud;
    await device.service.claimLocalData();
    await soon(async () => expect(await readNotes()).toMatchObject({ 'Bob’s in team': [{}, {}] }));
    await device.service.disconnect();
    // This changes a component of Bob's own instead of adding one. It therefore becomes an
    // unapplied write that Ann can recover, and not a personal note by itself.
    await device.run(() =>
      new LectureNotesRepository().components.updateNoteComponent('bobs text', {
        content_text: text('By Bob and Ann'),
      }),
    );
    if (hasMore) await record('bobs', 'Ann speaks');
    if (change) {
      sync.addTeamSpace({ id: 'other', name: 'Other', members: [BOB] });
      // Later than she wrote.
      const later = { ...change, updated_hlc: `${new Date(Date.now() + 1000).toISOString()}-0000` };
      for (const id of ['bobs text', 'bobs slides']) sync.write(BOB, 'note_components', id, later);
      sync.write(BOB, 'lecture_notes', 'bobs', later);
    } else removeAnn();
    await device.service.autoReconnect();

    await soon(async () => expect(await readNotes()).toEqual({}));
    const [refused, ...others] = (await device.service.listUnappliedWrites()).items;
    expect(others).toEqual([]);
    const id = String(refused?.id);
    // The preview has to work although the note itself is gone from the device.
    expect(await device.run(() => device.service.previewUnappliedWrite(id))).toMatchObject({
      fields: [{ field: 'content_text', saved: text('By Bob and Ann') }],
    });
    await device.run(() => device.service.recoverUnappliedWrite(id, 'Back again'));
    const [body] = (await readNotes())['Back again'] ?? [];
    // The comma shows that further text follows Ann's words in the recovered note; what it says is
    // left open.
    expect(body).toMatch('meeting_notes: By Bob and Ann, ');
    if (!hasMore) return;
    // It is in the cloud, but in the channel where the note was.
    const trash = path.join(device.storageRoot, 'note-trash');
    await soon(async () => expect(await readTrashEntry(trash, 'bobs')).not.toBeNull());
    // Ann is still a member of the team here, since just the note was moved. The restored
    // recording can therefore go back into the team's channel.
    await device.run(() => restoreNoteFromTrash(trash, 'bobs'));
    expect(await readNotes()).toMatchObject({ 'Bob’s in team': ['recording: Ann speaks'] });
  },
);

test('what others wrote over just before she was taken out can be read back', async () => {
  const { sync } = device.cloud;
  const summary = { space_id: 'team', note_id: 'bobs', component_type: 'summary', title: '' };
  sync.write(BOB, 'note_components', 'summary', { ...summary, content_text: text('By Bob') });
  await device.service.claimLocalData();
  await soon(async () => expect(await readNotes()).toMatchObject({ 'Bob’s in team': [{}, {}, {}] }));
  const inCloud = () => sync.rows('note_components').find(({ id }) => id === 'summary')?.content_text;
  const content_text = text('By Bob and Ann');
  await device.run(() =>
    new LectureNotesRepository().components.updateNoteComponent('summary', { content_text }),
  );
  // Ann's text has to reach the cloud first. Nothing of hers is unsent then, and no unapplied
  // write could bring it back.
  await soon(() => expect(inCloud()).toBe(content_text));
  await device.service.disconnect();
  sync.write(BOB, 'note_components', 'summary', { content_text: text('By Bob alone') });
  removeAnn();
  await device.service.autoReconnect();
  // The history is read by the id of the component, whose note Ann no longer sees.
  await soon(async () => {
    const kept = await device.run(() => readNoteContentHistory('summary'));
    expect(kept.map((version) => version.contentText)).toContain(content_text);
  });
  expect(await readNotes()).toEqual({});
});
