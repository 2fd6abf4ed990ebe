/*
 * Connects MCP servers in the ways a user can: by a command, from a bundle file, from the
 * marketplace within a chat, and online with a sign-in. Before the tests, a guarded server is
 * started, a folder with one file is made and a bundle is packed. In the chat tests,
 * cloud.models.answer plays the model: it asks for a tool, gets the result in its next call and
 * repeats it as text, so what the page shows proves that the tool ran. The last test takes back
 * stored permissions and keys.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { packFilesBundle } from '#tests/services/files-bundle.ts';
import { type GuardedMcpServer, startGuardedMcpServer } from '#tests/services/mcp-server.ts';
import { soon, withProgram } from '#tests/with-program.ts';

const everythingServer = path.resolve('node_modules/@modelcontextprotocol/server-everything/dist/index.js');

const pageServer = path.resolve('main/extensions/mcp/fixtures/page-server.ts');

const program = withProgram({ cloud: true });
let guarded: GuardedMcpServer;
/** Where the browser was sent. */
let opened: string;
let folder: string;
let bundle: string;

beforeAll(async () => {
  const { session } = program;
  guarded = await startGuardedMcpServer();
  opened = path.join(session.folder, 'opened');
  // The script notes the address that the browser would have opened, from which the sign-in test
  // goes on.
  session.install('xdg-open', `#!/bin/sh\nprintf '%s' "$1" > ${opened}\n`);
  // The space in the name makes sure that the path is passed on whole.
  folder = path.join(session.folder, 'Lecture files');
  mkdirSync(folder);
  writeFileSync(path.join(folder, 'ferns.txt'), 'Water them.');
  bundle = await packFilesBundle(session.folder);
});
// If the server failed to start, guarded is still undefined and there is nothing to stop.
afterAll(() => guarded?.stop());

const button = (name: string | RegExp) => program.page.getByRole('button', { name });
async function openServers(): Promise<void> {
  await program.page.getByRole('button', { name: 'Plugins', exact: true }).first().click();
  await program.page.getByRole('button', { name: 'MCP servers', exact: true }).first().click();
}
const inDialog = (name: string) =>
  program.page.getByRole('dialog').getByRole('button', { name, exact: true });
const row = (name: string) => program.page.getByRole('listitem').filter({ hasText: name });

test('a command that doesn’t work says why, and is mended where it stands', async () => {
  const { page } = program;
  await openServers();
  await button('Add a server').click();
  const command = page.getByLabel('Command');
  await command.fill(`nodee "${everythingServer}"`);
  await inDialog('Connect').click();
  await page.getByRole('alert').getByText('"nodee" was not found on this computer').waitFor();
  // What was typed must still be there, to be corrected and not written anew.
  expect(await command.inputValue()).toBe(`nodee "${everythingServer}"`);
  // One that never answers can be given up.
  await command.fill('node -e "process.stdin.resume()"');
  await inDialog('Connect').click();
  // This command keeps reading its input and answers nothing, so the connection stays open until
  // it is cancelled. The server is kept in the list, not connected.
  await page.getByText('Connecting...').waitFor();
  await inDialog('Cancel').click();
  await row('stdin').getByText('Not connected').waitFor();
  await button(/^More: .*stdin/).click();
  await page.getByRole('menuitem', { name: 'Edit' }).click();
  // Editing splits the command from its arguments. The new command line brings its own, so the old
  // ones have to go.
  await page.getByLabel('Arguments').fill('');
  await command.fill(`node "${everythingServer}"`);
  await inDialog('Connect').click();
  await page.getByRole('dialog').waitFor({ state: 'hidden' });
  // Mending must change the entry that stands there; a second one would make this 2.
  expect(await row('server-everything').count()).toBe(1);
  await row('Connected').getByRole('button').first().click();
  await page.getByRole('dialog').getByText('get-sum').waitFor();
  await page.keyboard.press('Escape');
});

test('a bundle from a file asks for its folder, which chat can then read', async () => {
  const { page, session, cloud } = program;
  await program.signIn();
  await openServers();
  // The real dialogs have tests of their own.
  session.install(
    'zenity',
    `#!/bin/sh\ncase "$*" in *--directory*) echo '${folder}';; *) echo '${bundle}';; esac\n`,
  );
  // One script answers both dialogs: asked for a directory it prints the folder, and otherwise the
  // bundle.
  await button('Install from a file').click();
  await button('Choose: Folders').click();
  await soon(async () =>
    expect(await page.getByRole('textbox', { name: 'Folders' }).inputValue()).toBe(folder),
  );
  await inDialog('Connect').click();
  await row('My files').getByText('Connected', { exact: true }).waitFor();

  // Called for each request to the model. Requests other than chat get a plain word. In chat, the
  // first has no tool results and so lists the folder; the next has one and puts it into the
  // reply, where ferns.txt must appear.
  cloud.models.answer = ({ purpose, toolResults, deferredTools }) => {
    if (purpose !== 'chat') return 'Files';
    // The tool's name goes on after this prefix, so it is looked up among those on offer.
    const name = deferredTools.find((tool) => tool.startsWith('My_files__list_directory_')) ?? '';
    if (toolResults.length === 0) return { search: 'files', toolCalls: [{ name, input: { path: folder } }] };
    return `There is ${JSON.stringify(toolResults[0]?.output)}`;
  };
  await button('Chat').first().click();
  await page.getByRole('textbox').last().fill('What is in my lecture files?');
  await page.keyboard.press('Enter');
  await page.getByText(/There is .*ferns\.txt/).waitFor();
});

test('a page that a server has opened is there still when the user says yes to a click', async () => {
  const { page, cloud } = program;
  await program.signIn();
  await openServers();
  await button('Add a server').click();
  await page.getByLabel('Command').fill(process.execPath);
  await page.getByLabel('Arguments').fill(pageServer);
  await inDialog('Connect').click();
  await row('Connected').waitFor();
  const steps = ['open', 'press', 'press'];
  cloud.models.answer = ({ purpose, toolResults, deferredTools, tools }) => {
    if (purpose !== 'chat') return 'Clicks';
    // The number of results so far picks the step: 0 opens the page, 1 and 2 press, and 3 is past
    // the end of the list, so the answer is text.
    const step = steps[toolResults.length];
    // A tool can be in either list, so both are searched for the step's name.
    const name = [...tools, ...deferredTools].find((tool) => tool.includes(`__${step}_`)) ?? '';
    return step
      ? { search: 'browser', toolCalls: [{ name, input: {} }] }
      : `It says ${JSON.stringify(toolResults.at(-1)?.output)}`;
  };
  await button('Chat').first().click();
  await page.getByRole('textbox').last().fill('Open the page and press twice');
  await page.keyboard.press('Enter');
  await button(/^Run in/).click();
  // Two results are the opened page and the first press. Waiting for them keeps the second yes
  // from landing on the button of the first.
  await soon(() => expect(cloud.models.calls.at(-1)?.toolResults).toHaveLength(2));
  await button(/^Run in/).click();
  // The count reaches 2 only if both presses met the same page; a page opened anew for the second
  // would have counted one.
  await page.getByText(/It says .*with 2 clicks/).waitFor();
});

test('a bundle of the marketplace is set up in the chat that needs it, which then goes on', async () => {
  const { page, session, cloud } = program;
  // The marketplace hands out the same bundle that the test above installed from a file.
  cloud.mcp.offerBundle('files', readFileSync(bundle));
  await program.signIn();
  session.chooseFiles(folder);
  // The order of the cases matters: the message that the server is connected comes first, and is
  // answered with the tools now on offer. Before it, a chat without results searches the
  // marketplace, and one with results offers the connection.
  cloud.models.answer = ({ purpose, toolResults, prompt, deferredTools }) => {
    if (purpose !== 'chat') return 'Files';
    if (prompt.includes('is connected now')) return `Now I have ${deferredTools.join(' ')}`;
    if (toolResults.length > 0) return 'Connect this.';
    return { search: 'services', toolCalls: [{ name: 'searchMcpMarketplace', input: { query: 'files' } }] };
  };
  await button('Chat').first().click();
  await page.getByRole('textbox').last().fill('Read my files');
  await page.keyboard.press('Enter');
  await button('Connect files bundle').click();
  await button('Choose: Folders').click();
  await soon(async () =>
    expect(await page.getByRole('textbox', { name: 'Folders' }).inputValue()).toBe(folder),
  );
  await inDialog('Connect').click();
  await page.getByText(/Now I have .*My_files__read_text_file/).waitFor();
});

test('a sign-in goes on after its tokens have expired, and after a restart', async () => {
  const { page } = program;
  await openServers();
  await button('Add a server').click();
  await inDialog('Online').click();
  // Emptying the list in place starts the count here, so the steps compared at the end belong to
  // this sign-in.
  guarded.signIns.length = 0;
  await page.getByLabel('Address').fill(guarded.url);
  await inDialog('Connect').click();
  // Reading throws while no address has been written yet, and soon tries again.
  await soon(() => expect(readFileSync(opened, 'utf8')).toContain('/authorize'));
  await row('Waiting for sign-in').waitFor();
  // The redirect leads to a link of the program, which fetch can't open. Its address is taken from
  // the header and passed to a launch.
  const reply = await fetch(readFileSync(opened, 'utf8'), { redirect: 'manual' });
  // As the desktop opens links of Orvo's.
  await program.launch([reply.headers.get('location') ?? '']).ended;
  await row('Guarded notes').getByText('Connected', { exact: true }).waitFor();

  expect(await program.quit()).toBe(0);
  // Done while the program is closed, so its next start finds that the tokens it stored are no
  // longer accepted.
  guarded.expireTokens();
  await program.start();
  await openServers();
  await row('Guarded notes').getByText('Connected', { exact: true }).waitFor();
  // A restart may add a refresh and nothing else. A second “register” or “authorize” would mean
  // that the user had to sign in again.
  expect(guarded.signIns).toEqual(['register', 'authorize', 'code', 'refresh']);
});

test('what chat was allowed to use is taken back below the servers', async () => {
  await program.quit();
  // Written between the quit and the start, so that the program reads the permission when it comes
  // up.
  program.store('cliTools', { allowed: [{ program: 'ffmpeg', allowedAt: '2026-03-02T09:00:00.000Z' }] });
  await program.start();
  const plants = { name: 'Plants', host: 'api.plants.example.com', auth: { type: 'bearer' as const } };
  // The key is saved through window.api with the host it is for, and so is there before the page
  // with the servers opens.
  await program.page.evaluate((to) => window.api.apiKeys.save('plants', to, 'a-key', to.host), plants);
  await openServers();
  await program.page.getByRole('heading', { name: 'API keys' }).waitFor();
  await button('Remove: ffmpeg').click();
  await button('Remove: Plants').click();
  // With its last entry removed, a list goes away along with its heading.
  for (const name of ['API keys', 'Commands that chat may run']) {
    await program.page.getByRole('heading', { name }).waitFor({ state: 'detached' });
  }
  // Asks the program itself, as a row gone from the page doesn't prove that the permission is
  // gone.
  expect(await program.page.evaluate(() => window.api.cliTools.listAllowed())).toEqual([]);
});
