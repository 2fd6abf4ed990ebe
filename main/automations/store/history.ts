import { settingsStorage } from '#main/foundation/settings/store.ts';
import { HISTORY_RETRY_MS } from '../constants.ts';
import type { AutomationSettings } from '../settings.ts';

/**
 * What automations have done already. It counts from the moment at which it is done, also while a full disk doesn't take it:
 * forgotten, a message would go out a second time.
 */
type History = Pick<AutomationSettings, 'runs' | 'firedKeys' | 'processed'>;

/** What isn't on the disk yet. */
let waiting: Partial<History> = {};
let timer: NodeJS.Timeout | undefined;

export const readHistory = <K extends keyof History>(key: K): History[K] =>
  Object.hasOwn(waiting, key) ? (waiting[key] as History[K]) : settingsStorage.get('automations', key);

/** Fails where the disk is full; then nothing has changed. */
export function storeHistory(changes: Partial<History>): void {
  settingsStorage.setAll('automations', { ...waiting, ...changes });
  waiting = {};
}

/** What has begun to send goes on: to end it there would help nobody. */
export function changeHistory(changes: Partial<History>): void {
  clearTimeout(timer);
  try {
    storeHistory(changes);
  } catch (error) {
    console.error('[Automations] The history could not be stored yet:', error);
    waiting = { ...waiting, ...changes };
    timer = setTimeout(() => changeHistory({}), HISTORY_RETRY_MS).unref();
  }
}
