/*
 * Checks, on the database of a test device, which automations cover a note and which notes a scope
 * offers. Notes are added through the device and then adjusted by SQL, so that their channel,
 * summary and time are fixed by the test. Each test starts with a new device.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AutomationScope } from '#shared/automations/program.ts';
import { TEST_NOTES } from '../constants.ts';
import { type AutomationsTest, createAutomationsTest, draftOf, post } from '../test-automations.ts';
import { saveAutomation } from './automations.ts';
import { automationsForNote, scopeNotes, testNotes } from './covered-notes.ts';

let device: AutomationsTest;

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  device = await createAutomationsTest();
});
afterEach(async () => {
  // Removed before the mocks are restored, so console.log is still silent while it shuts down.
  await device.remove();
  vi.restoreAllMocks();
});

const personal: AutomationScope = { kind: 'personal' };
const team: AutomationScope = { kind: 'workspace', workspaceId: 'w' };

/** The first is the latest. */
async function addNotes(
  ids: readonly string[],
  channel: string | null = null,
  summary = 'Sum',
): Promise<void> {
  for (const [age, id] of ids.entries()) {
    await device.addNote(id);
    await device.store.execute(
      "UPDATE note_components SET component_type = 'summary', content_text = ? WHERE note_id = ?",
      [summary, id],
    );
    // The seconds count down from 59: the first id gets 10:00:59, the second 10:00:58. That leaves
    // room for 60 ids in one call.
    const updatedAt = `2026-03-02 10:00:${String(59 - age).padStart(2, '0')}`;
    await device.store.execute('UPDATE lecture_notes SET channel_id = ?, updated_at = ? WHERE id = ?', [
      channel,
      updatedAt,
      id,
    ]);
  }
}

test('an automation covers the notes of its workspace, or those outside of all team spaces', async () => {
  const insert = (statement: string) => device.store.execute(`INSERT INTO ${statement}`);
  const me = `'${device.accountId}'`;
  await insert("workspaces (id) VALUES ('w')");
  await insert(`workspace_members (id, workspace_id, user_id, status) VALUES ('m', 'w', ${me}, 'active')`);
  await insert("channels (id, name, workspace_id) VALUES ('ours', 'Ours', 'w'), ('free', 'Free', NULL)");
  await insert(
    `channel_members (id, channel_id, user_id, email) VALUES ('1', 'ours', ${me}, ''), ('2', 'free', ${me}, '')`,
  );
  await addNotes(['own']);
  await addNotes(['a', 'b'], 'ours');
  await addNotes(['else'], 'free');
  // No channel of this id is inserted, so its workspace can't be found.
  await addNotes(['hidden'], 'foreign');
  const save = (name: string, scope: AutomationScope) =>
    device.run(() => saveAutomation(draftOf([post('s1', 'x')], { name, scope })));
  await save('Own', personal);
  await save('Team', team);
  const covering = async (noteId: string) =>
    (await device.run(() => automationsForNote(noteId))).map(({ name }) => name);
  const notes = ['own', 'a', 'else', 'hidden', 'gone'];
  // 'else' lies in a channel without a workspace: having a channel it isn't personal, and it isn't
  // the team's either. 'hidden' has an unknown channel, and 'gone' is no note at all.
  expect(await Promise.all(notes.map(covering))).toEqual([['Own'], ['Team'], [], [], []]);
  const ofTeam = await device.run(() => scopeNotes(team, 5));
  // Sorted, so that the check is about which notes are covered and not about their order.
  expect(ofTeam.map(({ id }) => id).sort()).toEqual(['a', 'b']);
  expect(await device.run(() => testNotes(personal))).toEqual([{ id: 'own', title: 'own' }]);
});

test('only the latest notes with a summary are offered to try an automation on', async () => {
  const ids = Array.from({ length: 8 }, (_, number) => `n${number}`);
  // A summary that exists but has no text, which must count as none.
  const empty = JSON.stringify([{ type: 'p', children: [{ text: '' }] }]);
  // These get the same seconds as n0 and n1, so they are among the latest, and only their empty
  // summary keeps them out.
  await addNotes(['blank', 'emptied'], null, empty);
  await addNotes(ids);
  const offered = await device.run(() => testNotes(personal));
  expect(offered.map(({ id }) => id)).toEqual(ids.slice(0, TEST_NOTES));
});
