/*
 * Takes a first user through the steps with the network at hand, from the download of a speech
 * model to the settings. Two local servers answer: the cloud, and a hub whose files arrive so
 * slowly that the download is still running at the end. The browser is replaced by a script that
 * writes down the address it gets, and the test then gives the consent itself. The way back into
 * the program is a second launch with the returned address.
 */
import { mkdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type ServiceServer, startServiceServer } from '#tests/services/server.ts';
import { soon, withProgram } from '#tests/with-program.ts';

const LONG = { timeout: 120_000 };

let hub: ServiceServer;
// Registered ahead of the program, whose preparation reads the address of this server.
beforeAll(async () => {
  hub = await startServiceServer();
});
afterAll(() => hub.stop());

/** The page that the user's browser was sent to. */
const opened = () => path.join(program.userData, 'opened');

const program = withProgram({
  cloud: true,
  isFirstUse: true,
  prepare({ session, cloud, store }) {
    store('services', { ...cloud.settings, modelHubUrl: hub.url });
    // Just the first argument is kept, without a line break, so the file holds the bare address.
    session.install('xdg-open', `#!/bin/sh\nprintf '%s' "$1" > ${opened()}\n`);
    mkdirSync(path.join(session.env.HOME as string, '.codex'), { recursive: true });
  },
});

test('a new user signs in, connects a calendar and an AI app while the large speech model comes slowly', async () => {
  const { page, cloud } = program;
  const email = 'ann@example.com';
  const press = (name: string | RegExp) => page.getByRole('button', { name }).click();
  // The routes have to exist before the button asks for the files.
  serveSlowModel();
  await press('Get started');
  await press(/^Download/);
  await page.getByRole('progressbar', { name: 'Speech model' }).waitFor();
  await press('Later');
  await press('Continue');

  await page.getByPlaceholder('Email address').fill(email);
  await page.keyboard.press('Enter');
  // A code that has not come yet is turned into a rejection, which makes `soon` try again.
  const code = await soon(() => cloud.accounts.codeFor(email) ?? Promise.reject(new Error('No mail yet')));
  await program.typeCode(email, code);
  // The press on the button ends the writing.
  await press('Something else');
  await page.keyboard.type('Beekeeper');
  // The network is gone for a while: nobody is kept waiting for it.
  cloud.disturb('/api/google/status', 'stall', 9);
  await press('Continue');

  await press('Connect Google Calendar');
  await page.getByText('Continue in your browser').waitFor(LONG);
  // Back without having agreed there.
  await page.evaluate(() => ['blur', 'focus'].map((type) => dispatchEvent(new Event(type))));
  await press('Connect Google Calendar');
  // Reading throws as long as the file is missing, which counts as not yet.
  const address = await soon(() => readFileSync(opened(), 'utf8'));
  cloud.calm('/api/google/status');
  // The redirect is not followed, since its target is meant for the program and not for `fetch`.
  const agreed = await fetch(address.replace('consent', 'agree'), { redirect: 'manual' });
  // This second launch ends by itself; the page of the first one shows the connection.
  await program.launch([agreed.headers.get('location') ?? '']).ended;
  await page.getByText(/Connected as|Calendar connected/).waitFor(LONG);
  await press('Continue');
  await press('Later');
  await press('Allow');
  await press('Done');
  await page.getByRole('group', { name: "You're all set" }).waitFor(LONG);
  await press('Start using Orvo');
  // The profession is stored as "other", though the user wrote "Beekeeper" for it.
  expect(cloud.accounts.users.get(email)).toMatchObject({ profession: 'other' });

  await press('Settings');
  await page
    .getByRole('dialog', { name: 'Settings' })
    .getByRole('button', { name: 'AI', exact: true })
    .click();
  // Finishing the first steps has not ended the download.
  await page.getByRole('progressbar').waitFor();
});

/** So slow that it never ends here. */
function serveSlowModel(): void {
  const repository = 'csukuangfj/sherpa-onnx-whisper-turbo';
  const files = ['turbo-decoder.int8.onnx', 'turbo-encoder.int8.onnx', 'turbo-tokens.txt'];
  const size = 300_000_000;
  hub.on('GET', `/api/models/${repository}/tree/:revision`, () =>
    Response.json(
      files.map((name) => ({ path: name, type: 'file', size, lfs: { size, oid: '0'.repeat(64) } })),
    ),
  );
  hub.on('GET', `/${repository}/resolve/:revision/:file`, () => {
    let timer: NodeJS.Timeout;
    // 500,000 bytes every 100 ms are 5 MB a second, so one file of 300,000,000 bytes would take 60
    // seconds. The stream does not close itself; the timer stops when the reader gives up.
    const body = new ReadableStream({
      start(controller) {
        timer = setInterval(() => controller.enqueue(new Uint8Array(500_000)), 100);
      },
      cancel: () => clearInterval(timer),
    });
    return new Response(body, { headers: { 'content-length': String(size) } });
  });
}
