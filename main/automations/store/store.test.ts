/*
 * Checks how automations, their runs, their chats and their memory of handled things are stored
 * together. Each test has its own test program with the three settings namespaces registered, and
 * calls the real store functions on it. The account is set around a call with as(); storage is
 * written directly where a state is needed that the functions themselves would refuse or take long
 * to reach.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type AccountOperationContext, runWithAccountOperation } from '#main/database/operation-context.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { createTestProgram, type TestProgram } from '#main/foundation/test-program.ts';
import type { AutomationRun } from '#shared/automations/runs.ts';
import { MAX_HANDLED, MAX_RUNS } from '../constants.ts';
import { AUTOMATION_TEXTS, AUTOMATIONS_DUE, AUTOMATIONS_SETTINGS } from '../settings.ts';
import { draftOf, post } from '../test-automations.ts';
import { deleteAutomation, listAutomations, saveAutomation, turnOffAutomation } from './automations.ts';
import { deleteBuilderDraft, listBuilderDrafts, saveBuilderDraft } from './builder-drafts.ts';
import { programMemory } from './handled.ts';
import { listAutomationRuns, rememberSent, saveRun, sentKeys } from './runs.ts';
import { repairAutomations } from './start.ts';

let program: TestProgram;

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  program = createTestProgram();
  settingsStorage.registerNamespace(AUTOMATIONS_SETTINGS);
  settingsStorage.registerNamespace(AUTOMATION_TEXTS);
  settingsStorage.registerNamespace(AUTOMATIONS_DUE);
});
afterEach(() => {
  program.remove();
  vi.restoreAllMocks();
});

/**
 * Runs work as the given account. Null stands for work that belongs to none.
 */
const as = <T>(accountId: string | null, work: () => T): T =>
  runWithAccountOperation({ accountId } as AccountOperationContext, work);
const draft = draftOf([post('s1', 'x')]);
/**
 * A finished try of ann on note n, under the draft id 'try'. Later fields win, so more can replace
 * any of these.
 */
const runOf = (id: string, more: Partial<AutomationRun> = {}): AutomationRun => ({
  ...{ id, automationId: 'try', automationName: '', accountId: 'ann', noteId: 'n', noteTitle: '' },
  ...{ source: 'test', status: 'success', startedAt: '', results: [], program: draft.program },
  ...more,
});

test('an automation belongs to one account, and only a valid one is saved', () => {
  expect(() => as(null, () => saveAutomation(draft))).toThrow('No account');
  // Without as() there is no account context at all, which has to fail in the same way as a null
  // account.
  expect(() => saveAutomation(draft)).toThrow('No account');
  const { id } = as('ann', () => saveAutomation({ ...draft, name: ' Tell ' }));
  expect(as('ann', listAutomations)).toMatchObject([{ id, name: 'Tell', scope: { kind: 'personal' } }]);
  expect(as('bea', listAutomations)).toEqual([]);
  // To bea the id of ann's automation is as good as unknown, so she neither changes it nor makes a
  // copy.
  expect(() => as('bea', () => saveAutomation({ ...draft, id }))).toThrow('Automation not found');
  for (const [change, problem] of [
    [{ name: ' ' }, 'An automation needs a name'],
    [{ trigger: 'toString' }, 'Unknown trigger'],
    [{ program: { steps: [] } }, 'The automation steps are not valid'],
    [{ scope: { kind: 'workspace' } }, 'Unknown note scope'],
  ] as const) {
    // The changes break the draft's type on purpose, hence the cast: the checks must hold at run
    // time too.
    expect(() => as('ann', () => saveAutomation({ ...draft, ...change } as never))).toThrow(problem);
  }

  as('ann', () => turnOffAutomation(id, true));
  // Called without a value, it overrides the draft's enabled with undefined, which is saved as
  // off. That keeps the mark for failing; true removes it.
  const again = (enabled?: boolean) => as('ann', () => saveAutomation({ ...draft, id, enabled }));
  expect(again()).toMatchObject({ enabled: false, offForFailing: true });
  expect(again(true)).not.toHaveProperty('offForFailing');

  // Steps of a later version are kept, but can't be brought in.
  const later = { steps: [{ kind: 'sing', id: 's1', label: 'Sing' }] } as never;
  const other = settingsStorage.get('automations', 'automations').map((one) => ({ ...one, program: later }));
  expect(() => as('ann', () => saveAutomation({ ...draft, id, program: later }))).toThrow('not valid');
  // Put into storage directly, since saving has just refused these steps. Once they are the stored
  // ones, the same draft passes, because its program equals the existing one.
  settingsStorage.set('automations', 'automations', other);
  as('ann', () => saveAutomation({ ...draft, id, name: 'Sing', program: later }));
  expect(as('ann', listAutomations)).toMatchObject([{ name: 'Sing', program: later }]);
});

test('a saved automation takes over what its tries have sent and handled', () => {
  const memory = programMemory('try');
  // The colon inside the key must not be taken for the end of the automation's id when the entry
  // is moved.
  memory.save('c', 'a:b.c', { urls: ['x'] });
  memory.save('c', 'half', { urls: [], unfinished: [] });
  saveRun(runOf('r1', { results: [{ actionId: 's1', ok: true }] }));
  // The draft has no tryId, so its tries are found by the run's id alone, and what they handled by
  // the id they ran under.
  const automation = as('ann', () => saveAutomation({ ...draft, testRunIds: ['r1'] }));
  expect(as('ann', listAutomationRuns)).toMatchObject([{ automationId: automation.id }]);
  expect(sentKeys()).toEqual([`${automation.id}:n`]);
  const own = programMemory(automation.id);
  // Both entries have moved, the unfinished one too: a first save has no older steps whose remains
  // would be dropped.
  expect([own.get('c', 'a:b.c'), own.get('c', 'half')]).toMatchObject([{ urls: ['x'] }, { unfinished: [] }]);
  // New steps don't carry on what old ones began.
  as('ann', () => saveAutomation({ ...draftOf([post('s1', 'y')]), id: automation.id }));
  // The text of the step went from x to y, so the unfinished entry is gone while the finished one
  // stays.
  expect([own.get('c', 'a:b.c'), own.get('c', 'half')]).toEqual([{ urls: ['x'] }, undefined]);
});

test('only the latest runs, keys and handled things are kept', () => {
  // One run more than the limit: r0 falls out, and r1 is the oldest left.
  for (let number = 0; number <= MAX_RUNS; number++) saveRun(runOf(`r${number}`));
  const runs = as('ann', listAutomationRuns);
  expect([runs.length, runs[0]?.id, runs.at(-1)?.id]).toEqual([MAX_RUNS, `r${MAX_RUNS}`, 'r1']);
  const keys = Array.from({ length: 1001 }, (_, number) => `k${number}`);
  rememberSent(['k5']);
  rememberSent(keys);
  // k5 was known first and isn't added again, so it is the oldest of 1001 keys and the one to go.
  // That leaves k0 in front.
  expect([sentKeys().length, sentKeys()[0]]).toEqual([1000, 'k0']);

  const handled = Object.fromEntries(keys.slice(0, MAX_HANDLED).map((key) => [`a:c:${key}`, { urls: [] }]));
  settingsStorage.set('automations', 'processed', handled);
  const memory = programMemory('a');
  // Replaces an entry while the memory is full: the number stays the same, so k1 must survive. It
  // also makes k0 the latest and k1 the oldest, which is why the next new key pushes out k1.
  memory.save('c', 'k0', { urls: ['again'] });
  expect(memory.get('c', 'k1')).toBeDefined();
  memory.save('c', 'new', { urls: [] });
  expect([memory.get('c', 'k0'), memory.get('c', 'k1')]).toEqual([{ urls: ['again'] }, undefined]);
});

test('chats about saved automations stay until these are deleted, others make room', () => {
  const { id } = as('ann', () => saveAutomation(draft));
  const save = (chat: string, automationId?: string) =>
    saveBuilderDraft({ id: chat, context: { scope: { kind: 'personal' } }, messages: [], automationId });
  expect(() => save('x')).toThrow('No account to keep the chat for');
  as('ann', () => {
    save('tied', id);
    for (let number = 0; number <= 20; number++) save(`d${number}`);
    expect(
      listBuilderDrafts()
        .map((one) => one.id)
        .slice(0, 2),
    ).toEqual(['tied', 'd20']);
    // The tied chat and 20 loose ones: of d0 to d20, d0 had to make room.
    expect(listBuilderDrafts()).toHaveLength(21);
    deleteAutomation(id);
    deleteBuilderDraft('d20');
    // Two fewer than before: 'tied' went with its automation, and d20 was deleted by itself.
    expect(listBuilderDrafts()).toHaveLength(19);
  });
});

test('a start ends what was running, and brings records of earlier versions up to date', () => {
  const [known] = [as('ann', () => saveAutomation(draft))];
  // Written past saveAutomation, which would refuse both the manual trigger and the missing
  // program.
  settingsStorage.setAll('automations', {
    automations: [
      known,
      { ...known, id: 'hand', trigger: 'manual' },
      { ...known, program: undefined },
    ] as never,
    runs: [runOf('r1', { status: 'running' }), runOf('r2')],
  });
  repairAutomations();
  // The third automation has to be removed by the repair itself, because listing looks only at
  // trigger and scope. The one run by hand keeps its updatedAt, though it gets a new trigger and
  // is turned off.
  expect(as('ann', listAutomations)).toMatchObject([
    { id: known?.id, enabled: true },
    { id: 'hand', trigger: 'summary.saved', enabled: false, updatedAt: known?.updatedAt },
  ]);
  // Only the run that was still going is ended and gets a finishing time; r2 keeps its status, and
  // the order stays.
  expect(as('ann', listAutomationRuns)).toMatchObject([
    { status: 'interrupted', finishedAt: expect.any(String) },
    { status: 'success' },
  ]);
});
