/*
 * Lets a scripted model call four tools in one chat and checks which of them wait for the user,
 * what they return and where the API key ends up. The service runs on a local server that the
 * program reaches through environment variables set before it starts. Each question without a text
 * lets the waiting call go ahead, and the model then asks for the next one. At the end the program
 * quits, and its log, its files and what it sent to the cloud are searched for the key in several
 * encodings.
 */
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { gunzipSync } from 'node:zlib';
import { afterEach, expect, test } from 'vitest';
import { isToolPart } from '#shared/chat/message.ts';
import { askInChat } from '#tests/ask-in-chat.ts';
import { type Internet, startInternet } from '#tests/services/internet.ts';
import type { ToolCall } from '#tests/services/model-endpoint.ts';
import { soon, withProgram } from '#tests/with-program.ts';

/**
 * The plus sign and the slash matter: they change under URL encoding, so the plain and the encoded
 * form are two different texts to search for.
 */
const KEY = 'acme-4f9Q+7b/2x81';
const PLANTS = {
  name: 'Acme Plants',
  host: 'api.acme.com',
  auth: { type: 'query', name: 'key' },
  keyPageUrl: 'https://acme.com/keys',
} as const;

let internet: Internet;

const program = withProgram({
  cloud: true,
  async prepare({ session }) {
    internet = await startInternet('api.acme.com');
    Object.assign(session.env, internet.env);
  },
});
// If prepare failed before the server was up, there is nothing to stop, and the first error stays
// the one that is reported.
afterEach(() => internet?.stop());

const callPlants = (method: 'GET' | 'POST'): ToolCall => ({
  name: 'callApi',
  input: {
    service: 'acme-plants',
    method,
    path: '/v1/plants',
    ...(method === 'POST' && { body: { name: 'Fern' } }),
    summary: 'Adds the fern to your plants',
    newService: PLANTS,
  },
});

test('a chat calls a service that is new to Orvo, runs a program and drafts a mail', async () => {
  const { page, cloud } = program;
  // The service repeats what it was sent, as some do.
  internet.server.on('POST', '/v1/plants', (request) =>
    Response.json({ id: 7, request: request.url, encoded: btoa(`key ${KEY}`) }, { status: 201 }),
  );
  internet.server.on('GET', '/v1/plants', (request) => Response.json([request.url]));
  const count = { name: 'runCli', input: { program: 'jq', args: ['-n', '40+2'], summary: 'Counts' } };
  const mail = {
    name: 'composeGmail',
    input: { to: ['ann@example.com'], subject: 'Fern', body: 'It is here.' },
  };
  const steps: ToolCall[] = [callPlants('POST'), callPlants('GET'), count, mail];
  // The number of tool results picks the next step: 0 adds the fern, 1 lists the plants, 2 runs
  // jq, 3 drafts the mail, and 4 finds no step and gives the closing text. A failed call counts as
  // a result too, so the script moves on after the broken connection.
  cloud.models.answer = ({ purpose, toolResults }) => {
    if (purpose !== 'chat') return 'Plants';
    const next = steps[toolResults.length];
    return next
      ? { search: `${next.name} service`, toolCalls: [next] }
      : 'The fern is there, and a mail is ready.';
  };
  const events = () => cloud.telemetry.productEvents().map(({ event }) => event);
  // Error reports tell what went before: they are to be there from the first call on.
  await soon(() => expect(events()).toContain('app_started'));
  const sessionId = await page.evaluate(
    async () => (await window.api.chat.createSession(null, 'New chat', { availableContexts: [] })).id,
  );
  const calls = () =>
    page.evaluate(async (id) => {
      const messages = await window.api.chat.getUiMessages(id);
      return messages.flatMap(({ parts }) => parts);
    }, sessionId);
  const lastCall = async () => (await calls()).findLast(isToolPart);

  expect(await askInChat(page, { sessionId, text: 'Add the fern' })).toEqual(['', 'done']);
  // The first request does not offer callApi yet. The model's answer carries a search for it,
  // which is why tool-toolSearch parts are filtered out of the results below.
  expect(cloud.models.calls[0]?.tools).not.toContain('callApi');
  expect(await lastCall()).toMatchObject({ type: 'tool-callApi', state: 'approval-requested' });
  // Nothing may reach the service while the call still waits for approval.
  expect(internet.server.requests).toEqual([]);
  // What the card does with the key that the user types.
  await page.evaluate(({ key, plants }) => window.api.apiKeys.save('acme-plants', plants, key, plants.host), {
    key: KEY,
    plants: PLANTS,
  });

  // The second call breaks off in the middle; the answer goes on, and asks for the program.
  expect(await askInChat(page, { sessionId })).toEqual(['', 'done']);
  expect(new URL(`http://x${internet.server.requests[0]?.path}`).searchParams.get('key')).toBe(KEY);
  // Set after the first call has gone through and before the second is let go, so the cut hits the
  // GET alone.
  internet.server.disturb('/v1/plants', 'cut');
  expect(await askInChat(page, { sessionId })).toEqual(['', 'done']);
  const isAllowed = () => page.evaluate(() => window.api.cliTools.listAllowed());
  expect([(await lastCall())?.type, await isAllowed()]).toEqual(['tool-runCli', []]);
  // Approving jq is enough to reach the end: the draft follows without another question.
  expect(await askInChat(page, { sessionId })).toEqual(['The fern is there, and a mail is ready.', 'done']);
  expect(await isAllowed()).toMatchObject([{ program: 'jq' }]);
  const results = (await calls()).filter(isToolPart).filter(({ type }) => type !== 'tool-toolSearch');
  expect(results).toMatchObject([
    { state: 'output-available', output: { status: 201, body: { id: 7 } } },
    { state: 'output-error', errorText: expect.stringContaining('terminated') },
    { state: 'output-available', output: { output: '42' } },
    { state: 'output-available', output: expect.stringContaining('opens this draft') },
  ]);

  const services = await page.evaluate(() => window.api.apiKeys.list());
  expect(services).toMatchObject([{ id: 'acme-plants', host: 'api.acme.com' }]);
  // A number where a session id belongs makes the call fail. The page swallows the rejection,
  // since what counts is the error report that the failure sends to the cloud.
  await page.evaluate(() => window.api.chat.getUiMessages(0 as never).catch(() => {}));
  await soon(() => expect(events()).toContain('$exception'));
  // The search comes after the end of the program, when it no longer writes to its log or files.
  expect(await program.quit()).toBe(0);
  // Zipped bodies are unpacked first, as the key could not be found in compressed bytes. Latin-1
  // turns each byte into one character, so binary content can be searched as well.
  const sent = cloud.requests.map(({ path: address, headers, body }) => {
    const isZipped = headers.get('content-encoding') === 'gzip';
    return [address, ...headers].join() + (isZipped ? gunzipSync(body) : body).toString('latin1');
  });
  const files = readdirSync(program.userData, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => readFileSync(path.join(entry.parentPath, entry.name), 'latin1'));
  const everything = [program.log(), ...sent, ...files];
  // Proves that the chat's own words are found in what was collected. Without this, an empty
  // collection would pass the search for the key.
  expect(everything.some((text) => text.includes('Adds the fern'))).toBe(true);
  // Base64 works on groups of three bytes, so the same key looks different depending on what
  // stands before it. The last form starts behind "key ": dropping 8 characters removes the 6
  // bytes that hold this prefix and the key's first two letters, and dropping 4 more removes the
  // last group, which could differ if other text followed.
  for (const form of [
    KEY,
    encodeURIComponent(KEY),
    btoa(KEY).slice(0, -4),
    btoa(`key ${KEY}`).slice(8, -4),
  ]) {
    expect(everything.filter((text) => text.includes(form)).map((text) => text.slice(0, 200))).toEqual([]);
  }
});
