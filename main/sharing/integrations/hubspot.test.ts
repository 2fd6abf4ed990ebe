/*
 * Checks what a note becomes on its way to HubSpot, first as a payload and then as a filed
 * meeting. The table lays small overrides over one empty note, runs it through
 * `buildHubSpotPayload` and compares only the fields that a row names. The long test drives a
 * `HubSpotService` against the cloud of a test device, and its steps depend on their order: the
 * connection and the number of filed meetings carry over from one to the next.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createTestDevice, type TestDevice } from '#main/sync/service/test-device.ts';
import { apiRefusal } from '#tests/services/cloud.ts';
import { buildHubSpotPayload, HubSpotService, type HubSpotSyncOptions } from './hubspot-service.ts';

/**
 * The switches for summary and transcript are left out, so rows that don't set them show what the
 * builder does by default.
 */
const NOTHING: HubSpotSyncOptions = {
  participantEmails: [],
  recordSelection: { contactIds: [], companyIds: [], dealIds: [] },
  decisions: [],
  actionItems: [],
};

const NO_COMPONENTS = {
  transcript: null,
  speakerNames: null,
  summary: null,
  slides: null,
  extraSlides: [],
  meeting_notes: null,
  memo: null,
  audio: null,
  slideMemos: null,
  slideComments: null,
  images: [],
};
const SAID = { transcript: '[{"segments":[{"start":0,"end":1,"text":"Hello"}]}]', summary: 'On waves' };
/**
 * The title is a blank, so the first row also shows that whitespace counts as no title.
 * `created_at` names no zone and is expected back as UTC.
 */
const ROW = {
  id: 'waves',
  title: ' ',
  created_at: '2026-03-02 10:00:00',
  calendar_event_start: null,
  calendar_event_end: null,
};

// Each row gives a name, overrides for the note, its components and the options, then the expected
// fields. Without a meeting or recording the end is one minute after the start; 600 seconds of
// audio move it from 10:00 to 10:10. Calendar times win over `created_at`, and 09:00+01:00 becomes
// 08:00Z. A due day alone is set to noon UTC, while a due time passes unchanged.
test.each<[string, object, object, Partial<HubSpotSyncOptions>, object]>([
  [
    'a note without a meeting or a recording',
    {},
    {},
    {},
    { title: 'Orvo meeting', startedAt: '2026-03-02T10:00:00.000Z', endedAt: '2026-03-02T10:01:00.000Z' },
  ],
  [
    'a recording',
    {},
    { audio: { componentId: 'a', fileName: 'a.mp3', sizeBytes: 1, durationSec: 600 } },
    {},
    { endedAt: '2026-03-02T10:10:00.000Z' },
  ],
  [
    'a meeting of the calendar',
    { calendar_event_start: '2026-03-02T09:00:00+01:00', calendar_event_end: '2026-03-02T09:45:00Z' },
    {},
    {},
    { startedAt: '2026-03-02T08:00:00.000Z', endedAt: '2026-03-02T09:45:00.000Z' },
  ],
  [
    'the summary alone, unless it is asked for more',
    {},
    SAID,
    {},
    { summary: 'On waves', transcript: undefined },
  ],
  [
    'the transcript alone',
    {},
    SAID,
    { includeSummary: false, includeTranscript: true },
    { summary: undefined, transcript: expect.stringContaining('Hello') },
  ],
  [
    'items with a day, a time, and none',
    {},
    {},
    {
      actionItems: [
        { title: 'a', dueAt: '2025-03-04' },
        { title: 'b', dueAt: '2025-03-04T09:00' },
        { title: 'c' },
      ],
    },
    {
      actionItems: [
        { title: 'a', dueAt: '2025-03-04T12:00:00.000Z' },
        { title: 'b', dueAt: '2025-03-04T09:00' },
        { title: 'c' },
      ],
    },
  ],
])('HubSpot is told of %s', (_name, row, components, options, expected) => {
  const data = { components: { ...NO_COMPONENTS, ...components } };
  const payload = buildHubSpotPayload({ ...ROW, ...row }, data, { ...NOTHING, ...options });
  // `toMatchObject` fails if an expected key is absent, even when its expected value is undefined,
  // so both keys are put in before the payload may override them.
  expect({ summary: undefined, transcript: undefined, ...payload }).toMatchObject(expected);
});

let device: TestDevice | undefined;
beforeEach(() => {
  for (const method of ['log', 'warn', 'error', 'debug'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
});
afterEach(async () => {
  // Rows of the table create no device, hence the `?.`; clearing the variable keeps a later test
  // from removing the same device again.
  await device?.remove();
  device = undefined;
  vi.restoreAllMocks();
});

test('a meeting that HubSpot refused is tried again from the history, and filed once', async () => {
  device = await createTestDevice();
  const { cloud, run } = device;
  const service = new HubSpotService({ openExternalHttps: async () => {} });
  await device.addNote('waves');
  expect(await run(() => service.syncNote('waves', NOTHING))).toEqual({
    success: false,
    error: 'not_connected',
  });
  cloud.hubspot.connect('ann@example.com');

  // One failure is armed: the sync uses it up, so the retry with the id from the history goes
  // through.
  cloud.hubspot.failures = 1;
  expect(await run(() => service.syncNote('waves', NOTHING))).toMatchObject({ success: false });
  const [failed] = (await run(() => service.getHistory())).syncs;
  expect(failed).toMatchObject({ noteId: 'waves', status: 'failed' });
  expect(await run(() => service.retry(failed?.id ?? ''))).toMatchObject({ success: true, status: 'done' });
  expect(cloud.hubspot.meetings).toHaveLength(1);

  // The answer is lost on the way, but not the meeting.
  cloud.disturb('/api/hubspot/sync', 'cut');
  expect(await run(() => service.syncNote('waves', NOTHING))).toEqual({
    success: false,
    error: 'network_error',
  });
  // The count rises from 1 to 2 although the caller was told "network_error": a failed answer
  // doesn't prove that nothing was filed.
  expect(cloud.hubspot.meetings).toHaveLength(2);
  // Limits are held between 1 and 100, with 50 when none is given. The path is read right after
  // the call, while it is still the latest request.
  for (const [limit, asked] of [
    [0, 1],
    [500, 100],
    [undefined, 50],
  ])
    expect(await run(() => service.getHistory(limit)).then(() => cloud.requests.at(-1)?.path)).toContain(
      `limit=${asked}`,
    );

  const settings = { includeSummary: false, includeTranscript: true };
  expect(await run(() => service.updateSettings(settings))).toMatchObject({ connected: true, settings });
  cloud.disturb('/api/hubspot/status', apiRefusal(500));
  // Unlike a sync, which answers with a failure, asking for the status rejects.
  await expect(run(() => service.getStatus())).rejects.toThrow(
    'HubSpot status request failed with status 500',
  );
  const found = await run(() => service.search({ emails: ['bea@example.com'], query: 'optics' }));
  expect(found).toMatchObject({
    success: true,
    contacts: [{ secondaryLabel: 'Bea@example.com' }],
    companies: [{ label: 'Optics Works' }],
    deals: [],
  });
});
