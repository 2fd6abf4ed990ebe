/*
 * Keeps the automations of all accounts in one stored list and lets the running account read and
 * change its own. A draft is first checked and turned into a full record; only then is the list
 * written, with the old record replaced at its place or the new one appended. What the draft's
 * tries have sent and handled is brought in after that write. Changes write back the whole list,
 * so entries of other accounts, and those that can't be used here, must be carried along.
 */
import { randomUUID } from 'node:crypto';
import { isDeepStrictEqual } from 'node:util';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { captureEvent } from '#main/telemetry/product-events.ts';
import { allSteps, isAutomationTrigger } from '#shared/automations/program.ts';
import { isAutomationProgram, validScope } from '#shared/automations/program-schema.ts';
import {
  type Automation,
  type AutomationDraft,
  destinationsOf,
  programSent,
} from '#shared/automations/runs.ts';
import { forgetUnfinished } from './handled.ts';
import { isOwn, ownerId, tellOfChange } from './owner.ts';
import { adoptTestRuns, rememberSent, runKey } from './runs.ts';

const stored = () => settingsStorage.get('automations', 'automations');
const write = (automations: Automation[]) => settingsStorage.set('automations', 'automations', automations);

/** Of the running account. Another version may have stored some that mean nothing here: they stay, unlisted. */
export const listAutomations = (): Automation[] => stored().filter((one) => isOwn(one) && isUsable(one));

/**
 * Searches the filtered list, so the id of another account's automation gives undefined, just like
 * an unknown one.
 */
export const findAutomation = (id: string): Automation | undefined =>
  listAutomations().find((one) => one.id === id);

function isUsable({ trigger, scope }: Automation): boolean {
  try {
    // Called for its failure alone: a scope that it rejects ends in the catch and leaves the
    // automation unlisted.
    validScope(scope);
    return isAutomationTrigger(trigger);
  } catch {
    return false;
  }
}

/** The automation that a draft stands for. Fails where it isn't valid. */
export function toAutomation(draft: AutomationDraft, existing?: Automation): Automation {
  const name = typeof draft.name === 'string' ? draft.name.trim() : '';
  if (!name) throw new Error('An automation needs a name');
  const { trigger, program } = draft;
  if (!isAutomationTrigger(trigger)) throw new Error('Unknown trigger');
  // One with steps of a later version can still be renamed and turned on or off.
  const isKept = existing !== undefined && isDeepStrictEqual(program, existing.program);
  if (!isKept && !isAutomationProgram(program)) throw new Error('The automation steps are not valid');
  const scope = validScope(draft.scope);
  // Nothing but a literal true turns it on. A draft that leaves the field out saves the automation
  // as off.
  const enabled = draft.enabled === true;
  const now = new Date().toISOString();
  // An existing automation keeps its id and createdAt. The offForFailing mark is carried over only
  // while it stays off: saved with enabled true, the record no longer has it.
  return {
    id: existing?.id ?? randomUUID(),
    accountId: ownerId(),
    name,
    enabled,
    trigger,
    scope,
    program,
    ...(existing?.offForFailing && !enabled && { offForFailing: true }),
    createdAt: existing?.createdAt ?? now,
    updatedAt: now,
  };
}

export function saveAutomation(draft: AutomationDraft): Automation {
  const automations = stored();
  // Without a match the place is -1, and reading that index gives undefined. An id of another
  // account therefore fails below as not found, while a draft without an id counts as new.
  const place = automations.findIndex((one) => one.id === draft.id && isOwn(one));
  const existing = automations[place];
  if (draft.id && !existing) throw new Error('Automation not found');
  if (ownerId() === null && !existing) throw new Error('No account to keep the automation for');
  const automation = toAutomation(draft, existing);
  write(existing ? automations.with(place, automation) : [...automations, automation]);

  const { program } = automation;
  // What the old steps have left half done isn't carried on by new ones.
  if (existing && JSON.stringify(existing.program) !== JSON.stringify(program)) {
    // Has to come before adoptTestRuns: what tries of the new steps left unfinished still stands
    // under their own id here, and is moved to this automation only afterwards.
    forgetUnfinished((id) => id === automation.id);
  }
  const testRunIds = Array.isArray(draft.testRunIds) ? draft.testRunIds : [];
  captureEvent('automation_saved', {
    trigger: automation.trigger,
    destinations: destinationsOf(program),
    steps: allSteps(program.steps).length,
    enabled: automation.enabled,
    created: !existing,
    after_test: testRunIds.length > 0,
  });
  const sent = adoptTestRuns({ testRunIds, tryId: draft.tryId }, automation).filter((run) =>
    programSent(run, program),
  );
  // The adopted runs count as sent, so their notes are known under the automation's own id. Two
  // tries on one note give the same key, which is stored once.
  rememberSent(sent.map(({ noteId }) => runKey(automation.id, noteId)));
  tellOfChange();
  return automation;
}

/** Its runs stay, and what it has handled. */
export function deleteAutomation(id: string): void {
  const automations = stored();
  const left = automations.filter((one) => one.id !== id || !isOwn(one));
  if (left.length < automations.length) write(left);
  // Chats tied to an automation are exempt from the limit in saveBuilderDraft, so they have to go
  // along with it here.
  const drafts = settingsStorage.get('automations', 'builderDrafts') ?? [];
  const others = drafts.filter((draft) => draft.automationId !== id || !isOwn(draft));
  if (others.length < drafts.length) settingsStorage.set('automations', 'builderDrafts', others);
  tellOfChange();
}

export function turnOffAutomation(id: string, forFailing = false): void {
  // Without forFailing the spread adds nothing, and a mark from an earlier failure stays as it is.
  const off = {
    enabled: false,
    ...(forFailing && { offForFailing: true }),
    updatedAt: new Date().toISOString(),
  };
  const automations = stored();
  if (automations.some((one) => one.id === id && isOwn(one))) {
    write(automations.map((one) => (one.id === id && isOwn(one) ? { ...one, ...off } : one)));
  }
  tellOfChange();
}
