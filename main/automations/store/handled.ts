/*
 * Remembers what the steps of automations have handled, as one stored record whose order is its
 * age. Keys start with the automation's id, which lets a try's entries be moved or an automation's
 * unfinished ones be dropped.
 */
import { MAX_HANDLED } from '../constants.ts';
import type { HandledRecord, ProgramMemory } from '../program/workers.ts';
import { changeHistory, readHistory } from './history.ts';
import { ownIdOf } from './saved-drafts.ts';

/** What the check steps of each automation have handled: the latest last. */

type Entry = [key: string, handled: HandledRecord];

const entries = (): Entry[] => Object.entries(readHistory('processed') ?? {});
/**
 * The oldest stand in front and fall out first. Keys contain colons, so none is integer-like and
 * the object keeps their order.
 */
const write = (next: Entry[]) => changeHistory({ processed: Object.fromEntries(next.slice(-MAX_HANDLED)) });

/**
 * Cuts at the first colon, so further ones in the key do no harm: 'try:c:a:b.c' gives 'try'.
 */
const automationOf = (key: string) => key.slice(0, key.indexOf(':'));

export function programMemory(automationId: string): ProgramMemory {
  const keyOf = (stepId: string, key: string) => `${ownIdOf(automationId)}:${stepId}:${key}`;
  return {
    get: (stepId, key) => new Map(entries()).get(keyOf(stepId, key)),
    save(stepId, key, handled) {
      const own = keyOf(stepId, key);
      // Taken out and appended, a repeated key becomes the latest again.
      write([...entries().filter(([other]) => other !== own), [own, handled]]);
    },
  };
}

/** What a try has handled counts for the automation that it has become. */
export function moveHandled(from: string, to: string): void {
  const all = entries();
  if (from === to || !all.some(([key]) => automationOf(key) === from)) return;
  write(
    all.map(([key, handled]) => [automationOf(key) === from ? to + key.slice(from.length) : key, handled]),
  );
}

/** What was finished stays handled. */
export function forgetUnfinished(isMeant: (automationId: string) => boolean): void {
  const all = entries();
  const left = all.filter(([key, { unfinished }]) => !unfinished || !isMeant(automationOf(key)));
  if (left.length < all.length) write(left);
}
