/*
 * Times one call of saveRun against a store with a single run and against one with MAX_RUNS of
 * them. The store is filled anew before each call, outside the timed part, so what one call leaves
 * there doesn't reach the next. The call is synchronous, so its time is time in which nothing else
 * in the process gets a turn. The runs come from runOf, with outputs of full length.
 */
import { MAX_OUTPUT_CHARS, MAX_RUNS } from '../../main/automations/constants.ts';
import { AUTOMATION_TEXTS, AUTOMATIONS_SETTINGS } from '../../main/automations/settings.ts';
import { saveRun } from '../../main/automations/store/runs.ts';
import { settingsStorage } from '../../main/foundation/settings/store.ts';
import { createTestProgram } from '../../main/foundation/test-program.ts';
import type { AutomationRun } from '../../shared/automations/runs.ts';
import { type Benchmark, median } from './benchmark.ts';

/**
 * An even number, so the median is the upper of the two middle values: index 30 of 60.
 */
const REPORTS = 60;
const RESULTS = 8;

/** What a full history of runs costs each report of a step, which the whole core waits for. */
export const measure: Benchmark = async ({ print }) => {
  const program = createTestProgram();
  settingsStorage.registerNamespace(AUTOMATIONS_SETTINGS);
  settingsStorage.registerNamespace(AUTOMATION_TEXTS);
  const times = { one: [] as number[], all: [] as number[] };
  const stored = { one: 1, all: MAX_RUNS };
  for (let round = 0; round < REPORTS; round++) {
    for (const name of ['one', 'all'] as const) {
      // Ids count from 0, so run '0' stands in both stores, and the timed call saves a run whose
      // id is already there.
      const runs = Array.from({ length: stored[name] }, (_, number) => runOf(String(number)));
      settingsStorage.set('automations', 'runs', runs);
      const start = performance.now();
      saveRun(runOf('0'));
      times[name].push(performance.now() - start);
    }
  }
  program.remove();
  print({
    name: 'Report of an automation',
    means: `How long Orvo stands still each time a step reports, with ${MAX_RUNS} earlier runs kept`,
    value: median(times.all),
    unit: 'ms',
    beside: { what: 'one earlier run', value: median(times.one) },
    atMostTimes: 30,
  });
};

const runOf = (id: string): AutomationRun => ({
  id,
  automationId: 'a',
  automationName: 'Tell everybody',
  accountId: 'ann',
  noteId: id,
  noteTitle: 'Waves',
  source: 'auto',
  status: 'running',
  startedAt: '2026-03-02T10:00:00.000Z',
  results: Array.from({ length: RESULTS }, (_, step) => ({
    actionId: `s${step}`,
    ok: true,
    output: 'x'.repeat(MAX_OUTPUT_CHARS),
  })),
  program: { steps: [{ kind: 'ai', id: 's0', label: 'Write', instruction: 'Sum up' }] },
});
