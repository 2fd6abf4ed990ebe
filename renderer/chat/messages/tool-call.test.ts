/*
 * Checks the words in which tool calls are told and the choice of cited notes. Parts are built by
 * hand with `call` and passed straight to the functions, so no chat or model is involved.
 */
import { expect, test } from 'vitest';
import type { ChatToolPart } from '#shared/chat/message.ts';
import { textsOf } from '#tests/texts.ts';
import { findNoteSources } from './note-sources.ts';
import { describeToolCall, formatDynamicToolName } from './tool-call.ts';

const t = textsOf('chat');
/**
 * `more` is spread last and can replace the state, which otherwise makes the call a running one.
 * The cast lets rows leave out fields that a real part would have.
 */
const call = (name: string, more: object = {}) =>
  ({ type: `tool-${name}`, toolCallId: 'c', state: 'input-available', ...more }) as ChatToolPart;

// Each row names just the fields it is about, since `toMatchObject` ignores the rest.
test.each<[ChatToolPart, object]>([
  [
    call('searchNotes', { input: { query: 'exam  room' } }),
    { source: 'Orvo', service: 'orvo', label: 'Search notes: exam room', status: 'running' },
  ],
  [
    call('Notion__search_pages_1a2b3c4d', {
      state: 'output-available',
      output: { content: [{ text: 'Two' }] },
    }),
    { source: 'Notion', service: 'notion', label: 'Search Pages', status: 'done', reply: 'Two' },
  ],
  [
    call('Team_Docs__find', { state: 'output-error', errorText: 'Error: Gone' }),
    { source: 'Team Docs', service: 'team_docs', status: 'failed', reply: 'Gone' },
  ],
  [
    call('runCli', { input: { program: 'rg', args: [], summary: 'Looks for it' }, state: 'output-denied' }),
    { source: 'rg', service: 'cli', label: 'Looks for it', reply: 'You denied this.' },
  ],
  [
    call('callApi', { input: { service: 'GitHub', summary: 'Lists the issues' } }),
    { source: 'GitHub', service: 'github', label: 'Lists the issues' },
  ],
  [
    call('x', { state: 'output-available', output: { __orvoRendererState: 'tool-output-truncated' } }),
    { reply: 'The result was too long to show.' },
  ],
])('a call is told in words: %#', (part, texts) => {
  expect(describeToolCall(part, t)).toMatchObject(texts);
});

// "___" splits into no words at all, so the name itself is returned instead of an empty label.
test('a tool without a word in its name keeps it', () => {
  expect(['readPage', 'get_user__info', '___'].map(formatDynamicToolName)).toEqual([
    'Read Page',
    'Get User Info',
    '___',
  ]);
});

test('cited are the notes that were read and that the answer names', () => {
  const results = [
    { noteId: '1', title: 'Plan', passageTimeMs: 5000 },
    { noteId: '2', title: 'Planning day' },
    { noteId: '3', title: '기말 시험' },
    { noteId: '4', title: 'Only found' },
  ];
  // Ids count from 1 and the array from 0. The output has no passage time, so a time in the result
  // can only come from the search.
  const read = (noteId: string) =>
    call('readNote', {
      state: 'output-available',
      input: { noteId },
      output: { noteId, title: results[+noteId - 1]?.title },
    });
  const calls = [
    call('searchNotes', { state: 'output-available', output: { results } }),
    read('1'),
    read('2'),
    read('3'),
  ];
  const cited = (answer: string) => findNoteSources(calls, answer).map(({ noteId }) => noteId);
  // The Korean title stands first in the answer and so comes first, though it was read last; the
  // particle after it is allowed. "Plan" fails because "ning" follows, and note 4 because it was
  // never read.
  expect(cited('**기말 시험**에서는 … see *Planning  day*, and Only found')).toEqual(['3', '2']);
  // Case doesn't matter, and quotation marks are no letters, so the title stands as a word of its
  // own.
  expect(cited('In “plan” it says so.')).toEqual(['1']);
  expect(findNoteSources(calls, 'Plan')).toEqual([{ noteId: '1', title: 'Plan', passageTimeMs: 5000 }]);
});
