import type { Sender } from '#bridge/server/caller.ts';
import { safeSend } from '#bridge/server/events.ts';
import type { BuilderContext, BuilderMessage, BuilderTurn } from '#shared/automations/builder.ts';

/** By window: the turn that it asked for last. */
const running = new Map<number, AbortController>();

/** The window that stops a turn doesn't look at it. */
const STOPPED_TURN: BuilderTurn = { lookups: [], reply: { role: 'assistant', kind: 'text', text: '' } };

export async function buildTurn(
  window: Sender,
  messages: readonly BuilderMessage[],
  context: BuilderContext,
): Promise<BuilderTurn> {
  const stop = new AbortController();
  running.set(window.id, stop);
  try {
    const { buildAutomationTurn } = await import('./build-turn.ts');
    const tell = (lookups: BuilderTurn['lookups']) => {
      // What a stopped turn still hears would stand among the lookups of the next one.
      if (!stop.signal.aborted) safeSend(window, 'automations:builderLookups', lookups);
    };
    return await buildAutomationTurn(messages, context, tell, stop.signal);
  } catch (error) {
    if (stop.signal.aborted) return STOPPED_TURN;
    throw error;
  } finally {
    if (running.get(window.id) === stop) running.delete(window.id);
  }
}

export const stopTurn = (window: Sender): void => running.get(window.id)?.abort();
