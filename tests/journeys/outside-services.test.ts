/*
 * Watches the border between the program and the services outside. The first test compares the
 * requests that reached the cloud with a fixed list, while news comes in and logs go out. The
 * other two spoil the user's files before a launch, so the program is not started in advance. Such
 * a start has no page to drive: its dialogs are found by the title of the focused window and
 * answered with real keys, and the exit code tells how it ended.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { databasePathsIn } from '#main/database/paths.ts';
import { startupLogDialogTexts } from '#resources/texts/core-dialogs.ts';
import { focusedWindow, type Hands, startHands } from '#tests/hands.ts';
import { soon, withProgram } from '#tests/with-program.ts';

const program = withProgram({ cloud: true, isStarted: false });
let hands: Hands;

beforeAll(async () => {
  hands = await startHands();
});
// The hands are missing if their start failed, and the cleanup must not fail on top of that.
afterAll(() => hands?.leave());

const dialogShown = (title: string) => soon(() => focusedWindow(title));

test('only what was agreed on leaves the machine, and announcements come in', async () => {
  await program.start();
  const { page, cloud } = program;
  // News told before the program listens would reach nobody.
  await soon(() => expect(cloud.announcements.listeners.size).toBe(1));
  // Not awaited, as it settles with the news. The awaited call after it runs later in the same
  // page, so the listener is in place before the news is told.
  const published = page.evaluate(
    () => new Promise((resolve) => window.api.notifications.onPublished(resolve)),
  );
  await page.evaluate(() => window.api.analytics.trackCustomEvent('note_opened', { source: 'sidebar' }));
  cloud.announcements.tell({ type: 'update', data: { id: 'news-en' } });
  expect(await published).toEqual({ id: 'news-en' });

  expect(await page.evaluate(() => window.api.support.preview())).toMatchObject([
    { name: 'main.log', status: 'attached' },
    { name: 'main.old.log', status: 'missing' },
  ]);
  const sent = await page.evaluate(() => window.api.support.send());
  // Sending again gives the same answer and no second report in the cloud.
  expect(await page.evaluate(() => window.api.support.send())).toEqual(sent);
  expect(cloud.supportLogs).toHaveLength(1);
  expect(cloud.supportLogs[0]?.files['main.log.gz']).toContain('[MainWindow] shown');
  // The slash at the end makes this look for paths inside the home folder, which would give away
  // the user's name.
  expect(cloud.supportLogs[0]?.files['main.log.gz']).not.toContain(`${program.session.env.HOME}/`);

  // The clients of telemetry are loaded a few seconds after the window.
  const events = () => cloud.telemetry.productEvents().map(({ event }) => event);
  await soon(() => expect(events().sort()).toEqual(['app_started', 'note_opened']));
  // Queries are cut off and repeated requests fall together, so `/api/plugins?a=1` and
  // `/api/plugins` would be one entry.
  const asked = () => new Set(cloud.requests.map((one) => `${one.method} ${one.path.split('?')[0]}`));
  const agreedOn = new Set([
    'GET /api/analytics/geo',
    'GET /api/plugins',
    'GET /content/announcements',
    'GET /v2/model-catalog',
    'POST /api/support/logs',
    'POST /posthog/i/v1/analytics/events',
    'POST /web/collect',
  ]);
  // Equal sets are wanted: a request too many fails just as a missing one does.
  await soon(() => expect(asked()).toEqual(agreedOn));
  expect(await program.quit()).toBe(0);
  // Quitting may send something as well, so the list is compared once more.
  expect(asked()).toEqual(agreedOn);
});

test('a start that the notes stop offers an update, and sends the logs', async () => {
  const { cloud, session, userData } = program;
  const { dbDir, dbPath } = databasePathsIn(userData);
  mkdirSync(dbDir, { recursive: true });
  const newer = new DatabaseSync(dbPath);
  newer.exec('CREATE TABLE migrations (version INTEGER PRIMARY KEY, applied_at TEXT)');
  // A migration numbered far above the program's own marks the notes as written by a newer one,
  // which it must not open.
  newer.exec("INSERT INTO migrations VALUES (9999, '')");
  newer.close();

  // Stands in for the user's browser: nothing can install an update here, so the page to download one opens.
  const opened = path.join(userData, 'opened');
  session.install('xdg-open', `#!/bin/sh\necho "$1" > ${opened}\n`);
  const updating = program.launch();
  await dialogShown('Update Orvo to open your notes');
  await hands.type('Enter');
  expect(await updating.ended).toBe(1);
  // `echo` adds the line break that is expected here.
  expect(readFileSync(opened, 'utf8')).toBe(`${cloud.url}/download\n`);

  const { ended, log } = program.launch();
  await dialogShown('Update Orvo to open your notes');
  // Tab leaves the button that Enter would have pressed, and Space presses the next one, which
  // sends the logs.
  await hands.type('Tab', 'Space');
  await soon(() => expect(cloud.supportLogs).toHaveLength(1));
  // The id is taken from the program's own log, so the report can be matched with the failure it
  // tells of.
  expect(cloud.supportLogs[0]?.manifest).toMatchObject({
    trigger: 'startup_failure',
    failureStage: 'database',
    incidentId: /incidentId=(\S+)/.exec(log())?.[1],
  });
  const [incident] = cloud.telemetry.productEvents().slice(-1);
  // Telemetry carries the same id as the report.
  expect(incident?.properties).toMatchObject({
    incident_id: cloud.supportLogs[0]?.manifest.incidentId,
    failure_context: '[Startup] The notes could not be opened:',
  });
  // After sending, a closing dialog still waits for an answer before the program ends.
  await dialogShown("Orvo couldn't start");
  await hands.type('Enter');
  expect(await ended).toBe(1);
});

test('a start without a browser for its windows still says so, in the language of the system', async () => {
  // A file where the browser keeps its folder.
  writeFileSync(path.join(program.userData, 'browser'), '');
  // The expected title comes from the Korean texts themselves, so this checks the choice of
  // language and not the wording.
  const { ended } = program.launch([], { LC_ALL: 'ko_KR.UTF-8' });
  await dialogShown(startupLogDialogTexts('ko-KR').title);
  await hands.type('Escape');
  expect(await ended).toBe(1);
});
