/*
 * Checks how single events are folded into the feed: which ones join an earlier step, and how many
 * steps stay.
 */
import { expect, test } from 'vitest';
import type { WikiActivityEvent } from '#shared/wiki/records.ts';
import { appendActivityEvent } from './feed.ts';

/**
 * Gives each event its own id, so that events can't be joined by that.
 */
let count = 0;
const step = (kind: WikiActivityEvent['kind'], more: Partial<WikiActivityEvent> = {}): WikiActivityEvent => ({
  id: `${++count}`,
  timestamp: '',
  kind,
  status: 'running',
  title: kind,
  ...more,
});
/**
 * Feeds the events in one by one, as they would arrive, and leaves out ids and times.
 */
const feedOf = (...events: WikiActivityEvent[]) =>
  events
    .reduce<readonly WikiActivityEvent[]>(appendActivityEvent, [])
    .map(({ kind, title, status, body }) => [kind, title, status, body]);

test('what the agent says is one message until something else happens', () => {
  // "He" and "at" share a source and join. "!" has it too, but comes after a status; "a" and "b"
  // join without any source.
  const said = (body: string, sourceId?: string) => step('agent_message', { body, sourceId });
  expect(
    feedOf(said('He', 'x'), said('at', 'x'), step('status'), said('!', 'x'), said('a'), said('b')),
  ).toEqual([
    ['agent_message', 'agent_message', 'running', 'Heat'],
    ['status', 'status', 'running', undefined],
    ['agent_message', 'agent_message', 'running', '!'],
    ['agent_message', 'agent_message', 'running', 'ab'],
  ]);
});

test('a call is one card, which keeps what it first said', () => {
  // The end finds its card past the file event, which has the same source but another kind. It
  // brings no body, so "rg heat" stays.
  const call = { sourceId: 'x', title: 'Running', body: 'rg heat' };
  const end = { sourceId: 'x', title: 'Done', status: 'completed' } as const;
  expect(feedOf(step('tool', call), step('file', { sourceId: 'x' }), step('tool', end))).toEqual([
    ['tool', 'Done', 'completed', 'rg heat'],
    ['file', 'file', 'running', undefined],
  ]);
});

test('only the last steps are kept', () => {
  expect(feedOf(...Array.from({ length: 60 }, () => step('status')))).toHaveLength(50);
});
