import type { WikiActivityEvent } from '#shared/wiki/records.ts';

const MOST_KEPT = 50;

/** The agent's steps with one more: what it says grows in its message, and a call's end stands where its begin was. */
export function appendActivityEvent(
  feed: readonly WikiActivityEvent[],
  event: WikiActivityEvent,
): readonly WikiActivityEvent[] {
  const { kind, sourceId, body } = event;
  if (kind === 'agent_message') {
    const last = feed.at(-1);
    if (last?.kind !== kind || last.sourceId !== sourceId) return append(feed, event);
    const { status, timestamp } = event;
    return feed.with(-1, { ...last, body: `${last.body ?? ''}${body ?? ''}`, status, timestamp });
  }
  const isStep = kind === 'tool' || kind === 'file';
  const place =
    isStep && sourceId ? feed.findIndex((one) => one.kind === kind && one.sourceId === sourceId) : -1;
  const begun = feed[place];
  if (!begun) return append(feed, event);
  const kept = { id: begun.id, ...(body === undefined && begun.body !== undefined && { body: begun.body }) };
  return feed.with(place, { ...begun, ...event, ...kept });
}

const append = (feed: readonly WikiActivityEvent[], event: WikiActivityEvent) =>
  [...feed, event].slice(-MOST_KEPT);
