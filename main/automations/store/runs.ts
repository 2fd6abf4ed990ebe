/*
 * Keeps the history of runs, the keys of notes that were sent for, and the full texts that a retry
 * needs. Runs and keys go through the history, which holds them in memory while the disk is full;
 * texts are stored directly, and losing them only costs a retry more work. When a draft is saved,
 * its tries are given the automation's id, and so is a try that ends later.
 */
import { safeBroadcast } from '#bridge/server/events.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import type { Automation, AutomationDraft, AutomationRun } from '#shared/automations/runs.ts';
import { MAX_FIRED_KEYS, MAX_RUNS } from '../constants.ts';
import { reusable } from '../program/carried-results.ts';
import { moveHandled } from './handled.ts';
import { changeHistory, readHistory } from './history.ts';
import { isOwn } from './owner.ts';
import { ownIdOf, rememberSavedDraft, savedDraft } from './saved-drafts.ts';

/** Of all accounts, the latest first. */
export const storedRuns = (): AutomationRun[] => readHistory('runs');

export const listAutomationRuns = (): AutomationRun[] => storedRuns().filter(isOwn);

const tellOf = (run: AutomationRun) => safeBroadcast('automations:runChanged', run);

/** Answers the run as it is stored: its draft may have been saved meanwhile. */
export function saveRun(told: AutomationRun): AutomationRun {
  const owner = savedDraft(told.automationId);
  const run = owner ? { ...told, automationId: owner.id, automationName: owner.name } : told;
  // The run is taken out of the list before it is put in front, so saving it again with a new
  // status replaces it instead of doubling it.
  const others = storedRuns().filter(({ id }) => id !== run.id);
  changeHistory({ runs: [run, ...others].slice(0, MAX_RUNS) });
  // Only what can still be carried on needs its texts, and nobody goes back behind a run that went well.
  if (run.status === 'success') {
    const earlier = others.filter(
      (one) => one.automationId === run.automationId && one.noteId === run.noteId,
    );
    // The texts of this run and of earlier ones for the same automation and note go. A failure is
    // only logged, so that the run is still told of below.
    unlessDiskIsFull(() => forgetTexts(run.id, ...earlier.map(({ id }) => id)));
  }
  tellOf(run);
  return run;
}

/** Tries become runs of the automation that was saved after them. */
export function adoptTestRuns(
  { testRunIds, tryId }: Pick<AutomationDraft, 'testRunIds' | 'tryId'>,
  automation: Automation,
): AutomationRun[] {
  const { id, name, accountId } = automation;
  if (tryId) {
    // Moves what the tries have handled so far. The pair remembered next leads whatever a try
    // still running adds later to the same id.
    moveHandled(tryId, id);
    rememberSavedDraft(tryId, automation);
  }
  const runs = storedRuns();
  const isMeant = (run: AutomationRun) => testRunIds?.includes(run.id) || run.automationId === tryId;
  // Only tries of the automation's own account are taken, even if testRunIds names others.
  const tries = runs.filter((run) => run.source === 'test' && run.accountId === accountId && isMeant(run));
  if (tries.length === 0) return [];
  // Needed as well as the move above, since a draft may name its runs without a tryId. Where both
  // ids are the same, nothing happens.
  for (const formerId of new Set(tries.map((run) => run.automationId))) moveHandled(formerId, id);
  const adopted = new Map(tries.map((run) => [run.id, { ...run, automationId: id, automationName: name }]));
  // Replaced in place, so the history keeps its order and length.
  changeHistory({ runs: runs.map((run) => adopted.get(run.id) ?? run) });
  for (const run of adopted.values()) tellOf(run);
  return [...adopted.values()];
}

// ── Which automations have run for which notes ──────────────────────────────────────────────────────────────

export const runKey = (automationId: string, noteId: string): string => `${ownIdOf(automationId)}:${noteId}`;

export const sentKeys = (): string[] => readHistory('firedKeys');

export function rememberSent(keys: readonly string[]): void {
  const known = sentKeys();
  const added = [...new Set(keys)].filter((key) => !known.includes(key));
  if (added.length === 0) return;
  // New keys go to the end, and the oldest fall out in front. With a limit of 1000 and k5 known,
  // adding k0 to k1000 appends 1000 keys, makes 1001 and drops k5.
  changeHistory({ firedKeys: [...known, ...added].slice(-MAX_FIRED_KEYS) });
}

export function forgetSent(key: string): void {
  const known = sentKeys();
  if (known.includes(key)) changeHistory({ firedKeys: known.filter((one) => one !== key) });
}

// ── What a retry needs whole ────────────────────────────────────────────────────────────────────────────────

export function keepText(runId: string, stepId: string, text: string): void {
  const texts = settingsStorage.get('automationTexts', 'texts');
  if (texts[runId]?.[stepId] === text) return;
  // Texts of runs that have left the history are cleared out on this occasion. The run itself is
  // named separately, as it may not be stored yet.
  const isStored = new Set([runId, ...storedRuns().map(({ id }) => id)]);
  const left = Object.entries(texts).filter(([id]) => isStored.has(id));
  const next = { ...Object.fromEntries(left), [runId]: { ...texts[runId], [stepId]: text } };
  unlessDiskIsFull(() => settingsStorage.set('automationTexts', 'texts', next));
}

/** Without them a retry does more anew. */
function unlessDiskIsFull(store: () => void): void {
  try {
    store();
  } catch (error) {
    console.error('[Automations] What a retry needs could not be stored:', error);
  }
}

export function forgetTexts(...runIds: readonly string[]): void {
  const texts = settingsStorage.get('automationTexts', 'texts');
  const left = Object.entries(texts).filter(([id]) => !runIds.includes(id));
  if (left.length < Object.keys(texts).length) {
    settingsStorage.set('automationTexts', 'texts', Object.fromEntries(left));
  }
}

export type CarriedRun = Pick<AutomationRun, 'results' | 'unsure'>;

/** What another run can carry on from. */
export function carriedFromRun({ id, results, unsure }: AutomationRun): CarriedRun {
  const texts = settingsStorage.get('automationTexts', 'texts')[id] ?? {};
  const whole = results.map((result) => {
    const text = texts[result.actionId];
    // The shortened output is replaced by the full text where that was kept. Otherwise the result
    // stays marked as cut, and reusable decides about it below.
    return result.isCut && text !== undefined ? { ...result, output: text, isCut: undefined } : result;
  });
  return { results: whole.filter(reusable), unsure };
}
