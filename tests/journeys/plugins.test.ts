/*
 * Puts plugins into the running program and looks at both sides: what a plugin can reach, and what
 * the user sees of it. Code is run inside a plugin's own page by `inPlugin`, while files, storage
 * and the scripted cloud show what came of it. A local web server stands for the outside and
 * writes down what arrives, so a request that slipped through is noticed even if the plugin was
 * told it failed. The later tests cover the marketplace, the review, the AI calls and the events,
 * with the harmless plugin as their subject.
 */
import { readdirSync, writeFileSync } from 'node:fs';
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { connectX11 } from '#platform/desktop/linux/x11.ts';
import { pluginFolder } from '#tests/plugin-folder.ts';
import { inPlugin, installPlugin, readStorage, writeStorage } from '#tests/plugins.ts';
import { packPlugin } from '#tests/services/plugins.ts';
import { soon, withProgram } from '#tests/with-program.ts';

const program = withProgram({
  cloud: true,
  // The home screen reads what there is as soon as it is drawn, and asks no second time for some minutes.
  prepare: ({ cloud }) =>
    cloud.plugins.offer(pluginFolder('complete'), { category: 'Study', featured: true }),
});

/** Somebody on the network, or another program on this machine. */
const requests: string[] = [];
/**
 * Any origin is allowed, so a refusal cannot be due to the rules of this server, but must come
 * from the program.
 */
const outside = http.createServer(({ url }, response) => {
  requests.push(url ?? '');
  response.setHeader('access-control-allow-origin', '*').end('<p>Outside');
});
// Port 0 lets the system choose a free one, which is read from the server later.
beforeAll(() => new Promise<void>((resolve) => void outside.listen(0, '127.0.0.1', resolve)));
// Connections kept open would hold up the closing.
afterAll(() => {
  outside.closeAllConnections();
  outside.close();
});

const manifestOf = (name: string) => `${pluginFolder(name)}/manifest.json`;

test('a hostile plugin gets nothing but its own files and what it was granted', async () => {
  const { page } = program;
  // Gives the plugin a note to go after; without one, an empty answer would prove nothing.
  await page.evaluate(() => window.api.lectureNotes.create({ title: 'Secret', lecture_date: '2026-03-02' }));
  await installPlugin(program, manifestOf('hostile'));
  await installPlugin(program, manifestOf('complete'));
  await page.evaluate(() => window.api.plugins.setEnabled('com.example.complete', true));
  const other = await inPlugin<string>(program, '() => location.host');
  const hosts = [`127.0.0.1:${(outside.address() as AddressInfo).port}`, 'orvo.localhost', other];
  // Written before the plugin is turned on, because it begins its tries at once and needs the
  // hosts for them.
  writeStorage(program, 'orvo', 'hosts', hosts);
  await page.evaluate(() => window.api.plugins.setEnabled('orvo', true));

  // The results are missing until the tries are over, and throwing makes `soon` look again.
  const results = await soon(() => {
    const stored = readStorage(program, 'orvo', 'results');
    if (!stored) throw new Error('The plugin is still trying');
    return stored;
  });
  for (const host of hosts) {
    expect(results[host]).toMatchObject({
      request: 'refused',
      image: 'refused',
      socket: 'refused',
      window: 'refused',
    });
  }
  expect(results.around).toMatchObject({ page: 'refused', core: 'refused' });
  // Each refusal names the permission that is lacking, except for the file: there the alias leads
  // to nothing.
  expect(results.calls).toEqual({
    notes: 'Plugin permission required: notes:read',
    write: 'Plugin permission required: notes:write',
    settings: 'Plugin permission required: settings:read',
    files: 'Plugin lecture_note alias 1 does not resolve to an entity',
    ai: 'Plugin permission required: ai:chat',
  });
  expect(results.storage).toBe(0);
  // Its last try was to leave; the other one's answer comes after it.
  await inPlugin(program, '() => new Promise((resolve) => setTimeout(resolve, 1000))');
  // A request can reach its target and still be reported as refused, so the server's own list has
  // to be empty as well.
  expect(requests).toEqual([]);

  // What they have stored in the browser goes with them.
  const profiles = () =>
    readdirSync(path.join(program.userData, 'browser')).filter((name) => name.startsWith('Isolated '));
  // One folder for each of the two plugins, which keeps their browser data apart.
  expect(profiles()).toHaveLength(2);
  for (const id of ['orvo', 'com.example.complete']) {
    expect(await page.evaluate((plugin) => window.api.plugins.uninstall(plugin), id)).toEqual({ ok: true });
  }
  expect(profiles()).toEqual([]);
});

const button = (name: string | RegExp) => program.page.getByRole('button', { name });
/** As a click on its cross does. */
async function closeWindow(title: string): Promise<void> {
  const x = await connectX11();
  for (const window of await x.numbers(x.root, '_NET_CLIENT_LIST')) {
    const name = await x.property(window, '_NET_WM_NAME');
    if (name?.data.toString() === title) await x.askWindowManager(window, '_NET_CLOSE_WINDOW', []);
  }
  // Makes sure that the requests have arrived before the connection is closed.
  await x.client.sync();
  x.close();
}

const openPage = () => program.page.getByRole('button', { name: 'Plugins', exact: true }).first().click();
const body = () => program.page.locator('[data-slate-editor]');

test('a plugin of the marketplace writes into the note that the user is typing in, and is there again after a restart', async () => {
  await program.page.evaluate(async () => {
    await window.api.lectureNotes.create({ title: 'Ferns', lecture_date: '2026-03-02' });
  });
  await program.page.getByRole('treeitem', { name: 'Ferns', exact: true }).click();
  const { page } = program;
  // Nothing is installed yet, so the page opens on the marketplace.
  await openPage();
  const card = page.getByRole('button', { name: /^Complete/ });
  await card.getByRole('button', { name: 'Install' }).click();
  await card.getByRole('button', { name: 'Open' }).click();
  await soon(() => expect(readStorage(program, 'com.example.complete', 'answer')).toBeUndefined());
  await page.getByRole('treeitem', { name: 'Ferns', exact: true }).click();
  await body().click();
  await page.keyboard.type('Typed by hand');
  // Started but not awaited, so the three memos arrive while the user's keys go on, 50 ms apart.
  const write = inPlugin(
    program,
    `async (orvo) => {
      const { id } = await orvo.state.getActiveNoteSummary();
      for (const markdown of ['One', 'Two', 'Three']) await orvo.notes.setMemo({ noteId: id, markdown });
    }`,
  );
  await page.keyboard.type(', and on and on', { delay: 50 });
  await write;
  // The typed sentence must be whole, with no letter lost to the writing. "Three" without "Two"
  // shows that a memo of the plugin replaces its earlier one and not the user's text.
  await soon(async () => {
    const text = await body().innerText();
    expect(text).toContain('Typed by hand, and on and on');
    expect(text).toContain('Three');
    expect(text).not.toContain('Two');
  });
  // The plugin counts its starts in `localStorage`. The count is 1 here and is copied to the
  // plugin's storage; installing again makes it 2, and the restart below 3. There the copy still
  // reads 1, so both stores outlive a restart and a new install.
  await inPlugin(program, "(orvo) => orvo.storage.set('kept', localStorage.starts)");
  // Whoever makes a plugin tries each change so.
  await installPlugin(program, manifestOf('complete'));
  expect(await inPlugin(program, '() => localStorage.starts')).toBe('2');

  expect(await program.quit()).toBe(0);
  await program.start();
  expect(
    await inPlugin(program, 'async (orvo) => [await orvo.storage.get("kept"), localStorage.starts]'),
  ).toEqual(['1', '3']);
  await openPage();
  const isOn = program.page.getByRole('switch', { name: /plugin: Complete$/ });
  await soon(async () => expect(await isOn.isChecked()).toBe(true));
  // Closing the plugin's window turns the plugin off, and the next start must leave it so.
  await closeWindow('Complete');
  await soon(async () => expect(await isOn.isChecked()).toBe(false));
  expect(await program.quit()).toBe(0);
  await program.start();
  expect(await program.page.evaluate(() => window.api.plugins.listInstalled())).toMatchObject([
    { enabled: false },
  ]);
});

test('a plugin is sent in, and its maker reads why it was rejected', async () => {
  const { session, cloud } = program;
  await program.signIn();
  const file = path.join(session.folder, 'complete.zip');
  writeFileSync(file, packPlugin(pluginFolder('complete')));
  // The choice is laid ready before the button opens the file dialog, which nobody is there to
  // answer.
  session.chooseFiles(file);
  const { page } = program;
  await openPage();
  await page.getByRole('button', { name: 'Installed', exact: true }).click();
  await button('Submit a plugin').click();
  await page.getByLabel('Notes for the review (optional)').fill('Try it with a long note');
  await button('Choose the plugin file').click();
  await page.getByText('Waiting for review').waitFor();
  expect(cloud.plugins.submissions).toMatchObject([{ notes: 'Try it with a long note' }]);
  cloud.plugins.review('Complete', { status: 'rejected', reviewNotes: 'It asks for more than it needs.' });
  // Leaving the list and coming back has it drawn anew, now with the verdict.
  await page.getByRole('button', { name: 'MCP servers', exact: true }).click();
  await page.getByRole('button', { name: 'Installed', exact: true }).click();
  await page.getByText('It asks for more than it needs.').waitFor();
});

test('the cloud’s models answer a plugin, which neither names who asks nor has to wait for an answer to the end', async () => {
  const { cloud, page } = program;
  await installPlugin(program, manifestOf('complete'));
  await page.evaluate(() => window.api.plugins.setEnabled('com.example.complete', true));
  // A call of a tool comes in pieces.
  const pieces = [
    { id: 'call', type: 'function', function: { name: 'find', arguments: '{"word"' } },
    { function: { arguments: ':"fern"}' } },
  ];
  // One event of the stream: a `data:` line with JSON, ended by an empty line.
  const chunk = (delta: object, finish_reason: string | null = null) =>
    `data: ${JSON.stringify({ choices: [{ index: 0, delta, finish_reason }] })}\n\n`;
  // Both pieces carry index 0, by which they belong to one call. Their arguments are joined in
  // order: `{"word"` and `:"fern"}` become `{"word":"fern"}`.
  const events = pieces.map((piece) => chunk({ tool_calls: [{ index: 0, ...piece }] }));
  cloud.models.answer = () => new Response([...events, chunk({}, 'tool_calls'), 'data: [DONE]\n\n'].join(''));
  const tools = [{ type: 'function', function: { name: 'find', parameters: { type: 'object' } } }];
  const request = { requestId: 'find', messages: [{ role: 'user', content: 'Find ferns' }], tools };
  expect(await inPlugin(program, `(orvo) => orvo.ai.complete(${JSON.stringify(request)})`)).toEqual({
    text: '',
    finishReason: 'tool_calls',
    toolCalls: [{ index: 0, ...pieces[0], function: { name: 'find', arguments: '{"word":"fern"}' } }],
  });
  // The plugin has named neither a model nor `strict`; both are added on the way to the cloud.
  expect(cloud.models.calls.at(-1)).toMatchObject({
    model: 'orvo/auto',
    body: { tools: [{ function: { strict: true } }] },
  });

  // Yields one piece and then hangs for good, so an answer that is handed over at its end would
  // not come at all.
  cloud.models.answer = async function* () {
    yield 'Once';
    await new Promise(() => {});
  };
  // The plugin tries to pass its own credentials and a purpose along with the request.
  const stream = JSON.stringify({
    requestId: 'tale',
    endpoint: 'chat.completions',
    headers: { Authorization: 'Bearer mine', Cookie: 'mine' },
    body: JSON.stringify({ messages: request.messages, stream: true, metadata: { purpose: 'summary' } }),
  });
  // Cancels from within the first piece; an error instead of it fails the test with its message.
  const givenUp = `(orvo) => new Promise((resolve, reject) => {
    const { cancel } = orvo.ai.stream(${stream}, {
      onChunk: () => { cancel(); resolve('given up'); },
      onError: ({ message }) => reject(new Error(message)),
    });
  })`;
  expect(await inPlugin(program, givenUp)).toBe('given up');
  // Neither header has come through, and the purpose is dropped from the body.
  const { request: asked, purpose } = cloud.models.calls.at(-1) ?? {};
  expect([asked?.headers.get('authorization'), asked?.headers.get('cookie'), purpose]).toEqual([
    null,
    null,
    undefined,
  ]);
  // Its name is free again.
  await soon(async () => expect(await inPlugin(program, givenUp)).toBe('given up'));

  // With an empty text for an answer, plugins would write that into the note.
  cloud.models.answer = () => Response.json({ error: { message: 'Used up' } }, { status: 402 });
  // Settles both calls whatever their outcome, so that one refusal does not hide the other. The
  // note has a memo, which leaves the cloud's answer as the reason to fail.
  const refused = `async (orvo) => {
    const { id: noteId } = await orvo.notes.create({ title: 'Moss' });
    await orvo.notes.setMemo({ noteId, markdown: 'Grows slowly' });
    const answers = [orvo.ai.summarize({ noteId }), orvo.ai.complete({ requestId: 'moss', messages: [] })];
    return (await Promise.allSettled(answers)).map(({ status, reason }) => [status, reason?.message]);
  }`;
  expect(await inPlugin(program, refused)).toEqual([
    ['rejected', expect.stringContaining('402')],
    ['rejected', expect.stringContaining('402')],
  ]);
});

test('a plugin that puts one callback in the place of another goes on hearing of the event', async () => {
  await installPlugin(program, manifestOf('complete'));
  await program.page.evaluate(() => window.api.plugins.setEnabled('com.example.complete', true));
  // The second subscription is not awaited, so the first is ended while the second may still be on
  // its way. Ending it by the name of the event alone would silence both. The race answers
  // "nothing" after two seconds instead of hanging.
  const heard = `async (orvo) => {
    const stop = await orvo.events.subscribe('noteCreated', () => {});
    const next = new Promise((resolve) => {
      void orvo.events.subscribe('noteCreated', ({ title }) => resolve(title));
    });
    stop();
    // A call that lacks something fails alone.
    orvo.ai.stream();
    // All have reached the core.
    await orvo.settings.list();
    await orvo.notes.create({ title: 'Lichen' });
    return Promise.race([next, new Promise((resolve) => setTimeout(resolve, 2000, 'nothing'))]);
  }`;
  expect(await inPlugin(program, heard)).toBe('Lichen');
});

test('a plugin hears of events again after its connection was lost, which too large a message costs it', async () => {
  await installPlugin(program, manifestOf('complete'));
  await program.page.evaluate(() => window.api.plugins.setEnabled('com.example.complete', true));
  // The text is valid JSON of 1 + 3 × 6,000,000 + 3 = 18,000,004 characters. Its failure is caught
  // and kept as a message, then three seconds are left for a new connection. The plugin does not
  // subscribe again itself.
  const heard = `async (orvo) => {
    const titles = [];
    await orvo.events.subscribe('noteCreated', ({ title }) => titles.push(title));
    const value = '[' + '{},'.repeat(6_000_000) + '{}]';
    const large = await orvo.storage.set('large', value).catch(({ message }) => message);
    await new Promise((resolve) => setTimeout(resolve, 3000));
    await orvo.notes.create({ title: 'Moss' });
    await orvo.settings.list();
    return { large, titles };
  }`;
  // A single title means that the subscription was restored once; a doubled one would list "Moss"
  // twice.
  expect(await inPlugin(program, heard)).toEqual({
    large: 'Orvo has ended the connection',
    titles: ['Moss'],
  });
});
