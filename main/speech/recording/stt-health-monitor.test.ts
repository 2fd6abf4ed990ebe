/*
 * Feeds the monitor invented clock times and backlogs, then checks which events reach the mocked
 * telemetry call. The table test covers crossings, slow loading and recovery sample by sample. The
 * other test takes one run through a finalize stall, a snapshot, a failure and the summary. No
 * real time passes, since every method that needs the time gets it as an argument.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { trackDiagnosticEvent } from '#main/telemetry/analytics.ts';
import { SttHealthMonitor, type SttSessionResult } from './stt-health-monitor.ts';

// Vitest hoists this above the imports, so the monitor gets the mocked function too.
vi.mock('#main/telemetry/analytics.ts', () => ({ trackDiagnosticEvent: vi.fn() }));

let monitor: SttHealthMonitor;
beforeEach(() => {
  monitor = new SttHealthMonitor({ note_id: 'n' }, 0);
});
afterEach(() => vi.mocked(trackDiagnosticEvent).mockClear());

/**
 * Shortens an event to a line such as 'degraded stalled backlog'. The summary has neither severity
 * nor trigger, so only 'session_summary' is left of it.
 */
const told = () =>
  vi
    .mocked(trackDiagnosticEvent)
    .mock.calls.map(([name, fields]) =>
      [name.replace('stt_', ''), fields?.severity, fields?.trigger].filter(Boolean).join(' '),
    );
const sample = (seconds: number, backlogSeconds: number) =>
  monitor.sample(seconds * 1000, { backlogSeconds, rtf: 0.2 });

// In the recovery row, 2.4 at 10 s starts a healthy stretch and 2.5 at 39 s ends it. The next
// starts at 40 s, is one second short at 69 s and is long enough at 70 s.
test.each<[string, loadedAt: number, samples: [seconds: number, backlog: number][], events: string[]]>([
  [
    'falls behind more and more',
    1,
    [
      [5, 4.9],
      [10, 5],
      [15, 25],
      [20, 6],
    ],
    ['degraded degraded backlog', 'degraded stalled backlog'],
  ],
  [
    'falls far behind at once',
    1,
    [
      [5, 25],
      [10, 6],
    ],
    ['degraded stalled backlog'],
  ],
  [
    'loads slowly',
    12,
    [
      [9, 0],
      [11, 0],
      [31, 0],
    ],
    ['degraded degraded load'],
  ],
  [
    'recovers for good',
    1,
    [
      [5, 6],
      [10, 2.4],
      [39, 2.5],
      [40, 1],
      [69, 1],
      [70, 1],
      [200, 0],
    ],
    ['degraded degraded backlog', 'recovered degraded'],
  ],
  [
    'was never in trouble',
    1,
    [
      [5, 1],
      [100, 0],
    ],
    [],
  ],
])('a recogniser that %s', (_, loadedAt, samples, events) => {
  for (const [seconds, backlog] of samples) {
    // Repeated calls are harmless, because the first load time stays.
    if (seconds >= loadedAt) monitor.markLoaded(loadedAt * 1000);
    sample(seconds, backlog);
  }
  expect(told()).toEqual(events);
});

test('one summary tells how it went, and a failure that was told elsewhere counts', () => {
  const result: SttSessionResult = {
    outcome: 'completed',
    segments: 3,
    exclamationOnlySegments: 0,
    audioSeconds: 61.26,
    rtf: 0.1234,
    finalizeDrainMs: 20,
    whisperHealth: null,
    savesAudio: true,
    gapS: null,
    networkRestoredAfterS: null,
    networkWaits: 0,
    networkWaitMaxMs: 900,
    quality: { engine: null, speechSeconds: 50, chars: 400, complete: true },
  };
  monitor.markFinalizeStall(60_000, 12_000);
  expect(monitor.sessionSnapshot(61_000)).toMatchObject({
    phase: 'loading',
    elapsedS: 61,
    maxSeverity: 'stalled',
  });
  monitor.markLoaded(62_000);
  monitor.markFinalizeStarted();
  expect(monitor.sessionSnapshot(63_000)).toMatchObject({ phase: 'finalizing', loadMs: 62_000 });
  monitor.markFailed();
  monitor.finish(64_000, result);
  // The second call must add no event.
  monitor.finish(65_000, result);
  expect(told()).toEqual(['degraded stalled finalize', 'session_summary']);
  expect(trackDiagnosticEvent).toHaveBeenLastCalledWith(
    'stt_session_summary',
    expect.objectContaining({
      note_id: 'n',
      outcome: 'failed',
      summary_complete: false,
      audio_seconds: 61.3,
      rtf: 0.12,
      network_wait_max_s: null,
      commit_free_min_gb: null,
      engine: 'unknown',
    }),
  );
});
