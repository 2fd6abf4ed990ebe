import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { runWithAccountOperation } from '#main/database/operation-context.ts';
import { createTestLibrary, type TestLibrary } from '#main/notes/test-library.ts';
import type { ChatUiMessage } from '#shared/chat/message.ts';
import type { ChatContextConfig } from '#shared/chat/session.ts';
import { getNoteChatBoundary, readableChatNoteIds } from '../access/chat-access.ts';
import {
  addUiMessage,
  deleteLastAbortedMessages,
  getUiHistory,
  replaceAnswer,
  takeBackLastTurn,
} from './messages.ts';
import {
  createSession,
  deleteSession,
  getSession,
  getSessions,
  isReadonlySession,
  updateSession,
} from './sessions.ts';

let library: TestLibrary;

beforeAll(() => {
  library = createTestLibrary();
  library.database.exec(`
    INSERT INTO workspaces (id) VALUES ('work'), ('left');
    INSERT INTO workspace_members (id, workspace_id, user_id, status)
      VALUES ('1', 'work', 'ann', 'active'), ('2', 'left', 'ann', 'removed');
    INSERT INTO channels (id, name, workspace_id) VALUES ('team', '', 'work'), ('club', '', NULL), ('foreign', '', NULL);
    INSERT INTO channel_members (id, channel_id, user_id, email) VALUES ('1', 'team', 'ann', ''), ('2', 'club', 'ann', '');
    INSERT INTO folders (id, name, path, parent_id, color_hue, deleted_at) VALUES ('course', '', '/', NULL, 1, NULL),
      ('week', '', '/', 'course', 1, NULL), ('old', '', '/', 'course', 1, 'then'), ('older', '', '/', 'old', 1, NULL);
    INSERT INTO lecture_notes (id, title, lecture_date, folder_id, channel_id) VALUES ('own', '', '', NULL, NULL),
      ('in week', '', '', 'week', NULL), ('in older', '', '', 'older', NULL), ('in team', '', '', NULL, 'team'),
      ('in club', '', '', NULL, 'club'), ('in foreign', '', '', NULL, 'foreign');
  `);
});

beforeEach(() => library.database.exec('DELETE FROM chat_messages; DELETE FROM chat_sessions'));
afterAll(() => library.remove());

const as = <T>(accountId: string | null, work: () => T): T =>
  runWithAccountOperation({ accountId, dataStore: library.store, storageRoot: '', auth: null }, work);

const general: ChatContextConfig = { availableContexts: [] };
const about = (more: object) => ({ ...general, ...more }) as ChatContextConfig;

const said = (role: 'user' | 'assistant', text: string, ...parts: object[]): ChatUiMessage => ({
  id: 'from the window',
  role,
  parts: [{ type: 'text', text }, ...(parts as ChatUiMessage['parts'])],
});

const texts = async (sessionId: string) =>
  (await getUiHistory(sessionId)).messages.map(({ parts: [part] }) => part?.type === 'text' && part.text);

test.each<[string, object, string[]]>([
  ['everything', {}, ['own', 'in week', 'in older', 'in team', 'in club']],
  ['a workspace', { workspaceId: 'work' }, ['in team']],
  ['private notes', { sourceScope: { kind: 'private' } }, ['own', 'in week', 'in older']],
  ['private notes of a workspace', { workspaceId: 'work', sourceScope: { kind: 'private' } }, []],
  ['a channel', { sourceScope: { kind: 'channel', channelId: 'club' } }, ['in club']],
  [
    'a folder without what was deleted in it',
    { sourceScope: { kind: 'folder', folderId: 'course' } },
    ['in week'],
  ],
  ['chosen notes', { sourceScope: { kind: 'notes', noteIds: ['own', 'in foreign'] } }, ['own']],
])('a chat about %s reads those notes', async (_name, scope, expected) => {
  const all = ['own', 'in week', 'in older', 'in team', 'in club', 'in foreign', 'nowhere'];
  const readable = await as('ann', () => readableChatNoteIds(all, scope));
  expect([...readable].sort()).toEqual([...expected].sort());
});

test('a chat about a note reads as far as the note’s own space', async () => {
  const boundaries = ['own', 'in team', 'in club'].map((id) => as('ann', () => getNoteChatBoundary(id)));
  await expect(Promise.all(boundaries)).resolves.toEqual([
    {},
    { workspaceId: 'work' },
    { sourceScope: { kind: 'channel', channelId: 'club' } },
  ]);
  await expect(as('ann', () => getNoteChatBoundary('in foreign'))).rejects.toThrow('note_access_revoked');
});

test.each<[string, string | null, string | null, object, string]>([
  [
    'of a workspace about a note',
    'ann',
    'own',
    { workspaceId: 'work' },
    'Invalid workspace chat configuration',
  ],
  [
    'with the wiki about some notes',
    'ann',
    null,
    { mode: 'wiki', sourceScope: { kind: 'private' } },
    'Invalid work',
  ],
  ['of a workspace that was left', 'ann', null, { workspaceId: 'left' }, 'workspace_access_revoked'],
  [
    'of a workspace on the signed-out device',
    null,
    null,
    { workspaceId: 'work' },
    'workspace_access_revoked',
  ],
  ['of no workspace', 'ann', null, { workspaceId: ' ' }, 'Invalid chat workspace scope'],
  [
    'about a foreign channel',
    'ann',
    null,
    { sourceScope: { kind: 'channel', channelId: 'foreign' } },
    'channel_acc',
  ],
  [
    'about a deleted folder',
    'ann',
    null,
    { sourceScope: { kind: 'folder', folderId: 'old' } },
    'folder_access_revoked',
  ],
  ['about somebody else’s note', 'ann', 'in foreign', {}, 'note_access_revoked'],
])('there is no chat %s', async (_name, account, noteId, config, message) => {
  await expect(as(account, () => createSession(noteId, 'New chat', about(config)))).rejects.toThrow(message);
});

test('chats are listed where they belong, and stay what they are about', async () => {
  await as('ann', async () => {
    const chat = await createSession(null, 'General', general);
    const ofNote = await createSession('own', 'Of a note', general);
    const ofTeam = await createSession('in team', 'Of a team’s note', general);
    const ofWork = await createSession(null, 'Of the workspace', about({ workspaceId: 'work' }));
    await as('bob', () => createSession(null, 'Bob’s', general));
    const titles = async (...args: Parameters<typeof getSessions>) =>
      (await getSessions(...args)).map(({ title }) => title);
    expect(await titles(null)).toEqual(['Of a note', 'General']);
    expect(await titles('in team')).toEqual(['Of a team’s note']);
    expect(await titles(null, 'work')).toEqual(['Of the workspace']);

    const change = (id: string, updates: Parameters<typeof updateSession>[1]) => updateSession(id, updates);
    await expect(change(ofWork.id, { config: general })).rejects.toThrow('scope cannot be changed');
    await expect(change(ofTeam.id, { noteId: null })).rejects.toThrow('Only a personal note chat');
    await expect(change(chat.id, {})).rejects.toThrow('No updates provided');
    await expect(change(ofNote.id, { noteId: null, title: 'Free' })).resolves.toMatchObject({
      note_id: null,
      title: 'Free',
    });

    // One that another version has written: it can be looked at, and no more.
    await addUiMessage(chat.id, said('user', 'Hi'));
    library.database.exec(`UPDATE chat_messages SET message_json = '{"text":"Hi"}'`);
    library.database.exec(
      `UPDATE chat_sessions SET context_config = '{"workspaceId":1}' WHERE id = '${ofTeam.id}'`,
    );
    const readonly = (await getSessions(null)).map(({ title, is_readonly }) => [title, is_readonly]);
    expect(new Map(readonly as [string, unknown][])).toEqual(
      new Map([
        ['General', true],
        ['Free', undefined],
      ]),
    );
  });
});

test('nobody else puts words into a chat that went into a channel with its note', async () => {
  await as('ann', async () => {
    const { id } = await createSession('in club', 'New chat', general);
    await addUiMessage(id, said('user', 'One'));
    await addUiMessage(id, said('assistant', 'First'));
    library.database.exec(`UPDATE chat_messages SET channel_id = 'club'`);
    const add = library.database.prepare(`INSERT INTO chat_messages
      (id, user_id, channel_id, session_id, role, content, message_json) VALUES (?, 'bob', 'club', ?, ?, 'Mine', ?)`);
    add.run('z1', id, 'assistant', JSON.stringify(said('assistant', 'Mine')));
    add.run('z2', id, 'user', '{}');
    expect(await texts(id)).toEqual(['One', 'First']);
    expect(await getSessions('in club')).toMatchObject([{ title: 'New chat' }]);
    expect(await isReadonlySession(id)).toBe(false);
    // Outside channels nobody else can write: it is the account's own from another time.
    library.database.exec("UPDATE chat_messages SET channel_id = NULL, user_id = 'earlier'");
    expect(await texts(id)).toEqual(['One', 'First', 'Mine']);
  });
});

test('what came from a note shows only while the account may read that note', async () => {
  const call = (name: string, input: object, output: unknown) => ({
    type: `tool-${name}`,
    toolCallId: name,
    state: 'output-available',
    input,
    output,
  });
  await as('ann', async () => {
    const { id } = await createSession(null, 'New chat', general);
    const attachment = { noteId: 'in club', title: 'Club', path: '' };
    await addUiMessage(id, said('user', 'What is new?', { type: 'data-note-attachment', data: attachment }));
    const record = { results: [{ noteId: 'own' }, { noteId: 'in club' }] };
    const stored = await addUiMessage(
      id,
      said(
        'assistant',
        'This.',
        call('searchNotes', {}, record),
        call('searchNotesFiltered', {}, [{ type: 'inputText', text: JSON.stringify(record) }]),
        // The model has mistyped the id, and got the note all the same.
        call('readNote', { noteId: 'owm' }, { noteId: 'own', title: 'Own' }),
        call(
          'listNoteTree',
          {},
          {
            children: [
              { type: 'folder', id: 'x' },
              { type: 'note', id: 'in club' },
            ],
          },
        ),
        call('callApi', {}, { noteId: 'in club' }),
      ),
    );
    const before = await getUiHistory(id);
    expect(before.hiddenSourceIds).toEqual([]);
    expect(before.messages[1]?.parts).toEqual(stored.parts);

    library.database.exec("UPDATE channels SET archived_at = 'now' WHERE id = 'club'");
    const { messages, hiddenSourceIds } = await getUiHistory(id);
    library.database.exec("UPDATE channels SET archived_at = NULL WHERE id = 'club'");
    expect(hiddenSourceIds).toEqual(['in club']);
    expect(messages[0]).toMatchObject({ parts: [{ text: 'What is new?' }], metadata: { attachments: [] } });
    const [, found, foundByAgent, read, tree, api] = (messages[1]?.parts ?? []) as { output?: unknown }[];
    const filtered = { results: [{ noteId: 'own' }], unavailableNotes: { count: 1 } };
    expect(found?.output).toMatchObject(filtered);
    const [item] = (foundByAgent?.output ?? []) as { text: string }[];
    expect(JSON.parse(item?.text ?? '')).toMatchObject(filtered);
    expect(read?.output).toEqual({ noteId: 'own', title: 'Own' });
    expect(tree?.output).toMatchObject({ children: [{ type: 'folder' }] });
    expect(api?.output).toEqual({ noteId: 'in club' });

    // An answer that goes on was written without the hidden note; what is stored of it stays.
    const next = {
      ...(messages[1] as ChatUiMessage),
      parts: [...(messages[1]?.parts ?? []), { type: 'text', text: '!' }],
    };
    await replaceAnswer(id, stored.id, next as ChatUiMessage, 'aborted');
    const after = await getUiHistory(id);
    expect(after.messages[1]?.parts.slice(0, -1)).toEqual(stored.parts);
    expect(after.messages[1]?.metadata).toMatchObject({ isAborted: true, dbId: stored.id });
  });
});

test('a turn is taken back only where it is the last one', async () => {
  await as(null, async () => {
    const { id } = await createSession(null, 'New chat', general);
    await addUiMessage(id, said('user', 'One'));
    await addUiMessage(id, said('assistant', 'Half of'), 'aborted');
    await addUiMessage(id, said('user', 'Two'));
    await addUiMessage(id, said('assistant', 'Second'));
    expect(await deleteLastAbortedMessages(id)).toBe(false);
    expect(await takeBackLastTurn(id, said('user', 'Two'), 3)).toBe(false);
    expect(await takeBackLastTurn(id, said('user', 'One'), 2)).toBe(false);
    expect(await texts(id)).toEqual(['One', 'Half of', 'Two', 'Second']);

    expect(await takeBackLastTurn(id, said('user', 'Two'), 2)).toBe(true);
    expect(await texts(id)).toEqual(['One', 'Half of']);
    // Stopped before the first word: only that question goes.
    await addUiMessage(id, said('user', 'Three'));
    expect(await deleteLastAbortedMessages(id)).toBe(true);
    expect(await texts(id)).toEqual(['One', 'Half of']);
    const aborted = (await getUiHistory(id)).messages[1]?.metadata?.dbId;
    await addUiMessage(id, said('user', 'Four'));
    expect(await deleteLastAbortedMessages(id, aborted)).toBe(true);
    expect(await texts(id)).toEqual(['Four']);
  });
});

test('a deleted chat takes along only the images that nothing else shows', async () => {
  const [own, shared] = ['00000000-0000-7000-8000-000000000001', '00000000-0000-7000-8000-000000000002'];
  for (const id of [own, shared]) {
    library.database.exec(`INSERT INTO file_refs (id, kind, r2_key) VALUES ('${id}', 'image', '${id}')`);
  }
  const image = (id: string | undefined) => ({
    type: 'data-image',
    data: { url: `orvo-file:///${id}`, mediaType: 'image/png' },
  });
  await as(null, async () => {
    const [first, second] = [await createSession(null, '', general), await createSession(null, '', general)];
    await addUiMessage(first.id, said('user', 'Look', image(own), image(shared)));
    await addUiMessage(second.id, said('user', 'Look again', image(shared)));
    await deleteSession(first.id);
    expect(await getSession(first.id)).toBeNull();
    await expect(addUiMessage(first.id, said('user', 'More'))).rejects.toThrow('Session not found');
    const living = library.database.prepare('SELECT id FROM file_refs WHERE deleted_at IS NULL').all();
    expect(living).toEqual([{ id: shared }]);
  });
});
