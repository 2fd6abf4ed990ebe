/*
 * Prepares profiles for measurements, one function for accounts that merely sync and one that
 * turns on the remaining features. Both drive a real program through its window's API and quit it
 * again, leaving the result in the profile's folder. The first signs the accounts in, swaps their
 * databases for copies of a ready library while the program is down, and starts it again to claim
 * the notes for sync. The second expects those signed-in accounts and puts fake desktop commands
 * in place, so that dialogs and browser pages need no person.
 */
import { createHash } from 'node:crypto';
import { copyFileSync, globSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import type { Page } from 'playwright-core';
import type { DesktopSession } from '../tests/desktop-session.ts';
import { nodeProgram } from '../tests/node-program.ts';
import { startProgram, userDataOf, writeServices } from '../tests/program.ts';
import { makeMeeting } from '../tests/services/calendar.ts';
import type { ClaudeService } from '../tests/services/claude.ts';
import type { Cloud } from '../tests/services/cloud.ts';
import { makeLibrary } from './library.ts';

const MINUTE = 60_000;
const PLUGINS = 2;
const MCP_SERVERS = 3;
/**
 * Resolved against the working directory, so this has to run from the folder that holds
 * `node_modules`. The path is absolute because another process launches the server.
 */
const mcpServer = path.resolve('node_modules/@modelcontextprotocol/server-everything/dist/index.js');

export interface Users {
  readonly session: DesktopSession;
  readonly cloud: Cloud;
  readonly claude: ClaudeService;
  /** The notes of each account. */
  readonly notes: number;
}

/**
 * Makes a profile (`ORVO_DEV_PROFILE`) whose accounts all sync, with nothing else switched on: not even what a new user
 * has.
 */
export async function makeSyncingProfile(
  { session, cloud, claude, notes }: Users,
  profile: string,
  emails: readonly string[],
): Promise<void> {
  const device = userDataOf({ ...session.env, ORVO_DEV_PROFILE: 'device' });
  const library = path.join(device, 'data/database/lecture_notes.db');
  // The library is built once per session and reused for further profiles; a later call with
  // another `notes` still gets the first library.
  if (globSync(library).length === 0) await makeLibrary(session, 'device', notes);
  writeServices(session, { ...cloud.settings, ...claude.settings }, profile);
  const start = () => startProgram(session, { env: { ORVO_DEV_PROFILE: profile } });

  let program = await start();
  const accountIds: string[] = [];
  for (const email of emails) accountIds.push(await signIn(program.page, cloud, email));
  await program.quit();
  // As accounts had them before there was sync.
  for (const file of globSync(path.join(program.userData, 'data/database/synced_notes.account-*.db'))) {
    // A leftover write-ahead log belongs to the old database, and SQLite must not find it beside
    // the new one.
    for (const suffix of ['-wal', '-shm']) rmSync(file + suffix, { force: true });
    copyFileSync(library, file);
    giveOwnIds(file);
  }

  program = await start();
  for (const accountId of accountIds) {
    const result = await program.page.evaluate(
      (id) => window.api.forAccount(id).desktopSync.claimLocalData(),
      accountId,
    );
    if (!result.ok) throw new Error(`The notes of ${accountId} do not sync`);
  }
  await program.page.evaluate(async () => {
    const { storage } = window.api;
    await storage.set('settings', 'recordingChipEnabled', false);
    await storage.set('settings', 'meetingNotificationsEnabled', false);
  });
  await program.quit();
  // Written after the program has quit, so that a running one can't write over it.
  writeFileSync(path.join(program.userData, 'storage-httpServer.json'), JSON.stringify({ enabled: false }));
}

/** In the cloud a note belongs to one account: the same ids in another one's would be refused. */
function giveOwnIds(file: string): void {
  using database = new DatabaseSync(file);
  // Four hex digits from the file's name, so the ending is the same on each run for the same
  // account and normally differs between accounts.
  const ending = createHash('sha256').update(path.basename(file)).digest('hex').slice(0, 4);
  // Keeps 32 of a UUID's 36 characters and replaces the last four, so length and form stay the
  // same: an id ending in `c3d4e5f6` becomes `c3d49f3e` if the ending is `9f3e`. Ids that differ
  // only in their last four characters would collide. NULL stays NULL, so notes without a folder
  // remain without one.
  const own = (column: string) => `${column} = substr(${column}, 1, 32) || '${ending}'`;
  // Foreign keys are off because folders change their ids before the notes that point to them.
  // Both get the same ending, so a note's `folder_id` matches its folder again afterwards.
  database.exec(`PRAGMA foreign_keys = OFF;
    UPDATE folders SET ${own('id')};
    UPDATE lecture_notes SET ${own('id')}, ${own('folder_id')}`);
}

/**
 * Signs in with the code that the test cloud holds for the address, then returns the selected
 * account. The caller relies on that being the account that has just signed in.
 */
async function signIn(page: Page, cloud: Cloud, email: string): Promise<string> {
  await page.evaluate((address) => window.api.auth.sendCode(address), email);
  const code = cloud.accounts.codeFor(email) ?? '';
  await page.evaluate(([address, sent]) => window.api.auth.verifyCode(address, sent), [email, code] as const);
  return page.evaluate(async () => (await window.api.accounts.list()).selectedAccountId ?? '');
}

/** Everything that the settings and the pages of a profile can switch on. Its accounts have signed in. */
export async function switchEverythingOn(
  { session, cloud }: Users,
  profile: string,
  email: string,
): Promise<void> {
  for (const service of [cloud.calendar, cloud.slack]) service.connect(email);
  // A browser whose user agrees to everything.
  session.install('xdg-open', nodeProgram('fetch(process.argv[2]).then((page) => page.text());\n'));
  // None begins while anything is measured: its announcement would be a window more.
  for (const hours of [26, 28, 50, 52])
    cloud.calendar.events.push(makeMeeting(`Meeting ${hours}`, hours * 60 * MINUTE));
  const program = await startProgram(session, { env: { ORVO_DEV_PROFILE: profile } });
  const { page } = program;
  for (let plugin = 0; plugin < PLUGINS; plugin++) {
    // Replaces the file dialog with a script that prints the path of the manifest, as if somebody
    // had chosen it. It is rewritten for each plugin, so one installation must finish before the
    // next begins. A path with a single quote would break the script.
    session.install('zenity', `#!/bin/sh\necho '${writePlugin(session, plugin)}'\n`);
    await page.evaluate(() => window.api.plugins.install());
  }
  // The function runs in the window, where this module's constants don't exist, so the server's
  // path and the count are passed as an argument.
  await page.evaluate(
    async ({ mcpServer, servers }) => {
      const { agentConnections, automations, claude, codex, mcp, plugins, storage, wiki } = window.api;
      for (const { id } of await plugins.listInstalled()) await plugins.setEnabled(id, true);
      await codex.setEnabled(true);
      await claude.signIn();
      await claude.setEnabled(true);
      for (const agent of ['codex', 'claude'] as const) await agentConnections.setAllowed(agent, true);
      for (let number = 0; number < servers; number++) {
        await mcp.createServer({
          name: `Server ${number}`,
          transport: 'stdio',
          stdio: { command: 'node', args: [mcpServer], env: {} },
        });
      }
      for (const trigger of ['recording.live', 'recording.ended', 'summary.saved'] as const) {
        const step = {
          kind: 'tool',
          id: 's1',
          label: 'Tell',
          service: 'slack',
          tool: 'slack_send_message',
          args: {},
        };
        await automations.save({
          name: trigger,
          trigger,
          enabled: true,
          program: { steps: [step] },
        } as never);
      }
      for (let number = 0; number < 40; number++) {
        // Spreads 40 pages over eight topics, five in each: page 13 goes into `topic-5`.
        await wiki.saveFile(
          `topic-${number % 8}/page-${number}.md`,
          `# Page ${number}\n\nWhat the notes say of it.\n`,
        );
      }
      const on = [
        'trayEnabled',
        'menuBarMeetingEnabled',
        'meetingNotificationsEnabled',
        'recordingChipEnabled',
        'autoSummarizeAfterRecording',
      ] as const;
      // Among these are the recording chip and the meeting notifications, which
      // `makeSyncingProfile` had switched off.
      for (const setting of on) await storage.set('settings', setting, true);
      await storage.set('settings', 'recordingShortcut', { enabled: true, shortcut: 'Control' });
      await storage.set('settings', 'quickTranscribe.enabled', true);
    },
    { mcpServer, servers: MCP_SERVERS },
  );
  await program.quit();
  writeFileSync(path.join(program.userData, 'storage-httpServer.json'), JSON.stringify({ enabled: true }));
}

/** A page that waits for what happens in Orvo, and answers its manifest. */
function writePlugin(session: DesktopSession, number: number): string {
  const folder = path.join(session.folder, `plugin-${number}`);
  mkdirSync(folder, { recursive: true });
  writeFileSync(path.join(folder, 'index.html'), '<!doctype html><title>Plugin</title><h1>Plugin</h1>');
  const manifest = path.join(folder, 'manifest.json');
  const about = {
    name: `Plugin ${number}`,
    description: 'Stands there',
    version: '1.0.0',
    sdkVersion: '1.0.0',
  };
  const permissions = ['storage', 'appState:read', 'events:subscribe', 'notes:read'];
  writeFileSync(
    manifest,
    JSON.stringify({ id: `com.example.plugin-${number}`, ...about, entry: 'index.html', permissions }),
  );
  return manifest;
}
