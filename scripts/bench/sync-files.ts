/*
 * Measures file sync in the real program, started with a core that answers questions about its own
 * work over a socket. Ann's account first sends and fetches large recordings, set beside plain
 * transfers of the same size made by the same core. Bob's account then receives 10,000 small
 * files. The last part needs what the first two leave behind: it types the same number of letters
 * in both accounts and compares the processor time. Each measured stretch is framed by two
 * questions to the core, and the answer to the first is thrown away.
 */
import { createHash, randomBytes } from 'node:crypto';
import { globSync, writeFileSync } from 'node:fs';
import { request } from 'node:http';
import path from 'node:path';
import { json } from 'node:stream/consumers';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { startProgram, writeServices } from '../../tests/program.ts';
import { type Cloud, startCloud } from '../../tests/services/cloud.ts';
import { someKeys, timeKeys } from '../key-times.ts';
import { type CoreWork, type PlainTransfers, WATCH_SOCKET } from '../watched-core.ts';
import { type Benchmark, median } from './benchmark.ts';
import { addNote } from './writing.ts';

const RECORDING_BYTES = 300 * 1024 ** 2;
const ROUNDS = 3;
const FILES = 10_000;
const KEYS = 60;
const ANN = 'ann@example.com';
const BOB = 'bob@example.com';

/** What the files of an account cost while they move, and while they only are there. */
export const measure: Benchmark = async ({ session, print }) => {
  const cloud = await startCloud();
  writeServices(session, cloud.settings);
  const socket = path.join(session.folder, 'watch');
  // Without transfers the core is only asked for its figures. With them it also sends and fetches
  // the given files.
  const watch = (transfers: PlainTransfers = {}) => askCore(socket, transfers);
  const program = await startProgram(session, {
    entry: 'scripts/watched-core.ts',
    env: { [WATCH_SOCKET]: socket },
  });
  const { page } = program;

  const ann = await signIn(page, cloud, ANN);
  const [recordings = ''] = globSync(path.join(program.userData, 'data/storage/stores/*/recordings'));
  // Random bytes cannot be compressed, so the full size has to move in each direction.
  const recording = randomBytes(RECORDING_BYTES);
  const plainFile = path.join(session.folder, 'plain.mp3');
  writeFileSync(plainFile, recording);
  const longest = { own: [] as number[], plain: [] as number[] };
  for (let round = 0; round < ROUNDS; round++) {
    const file = path.join(recordings, `lecture-${round}.mp3`);
    writeFileSync(file, recording);
    // A transfer is recognised by the end of its key, which is the id of the file, together with
    // its direction: PUT for the recording added here, GET for the one placed in the cloud.
    const isMoved = (id: string, method: string) =>
      cloud.objects.transfers.some((one) => one.isDone && one.method === method && one.key.endsWith(id));
    // Ends the stretch before, so that writing the 300 MB file above is not put down to the sync.
    await watch();
    const id = await addRecording(page, ann, file);
    const sent = {
      email: ANN,
      account: ann,
      id: `there-${round}`,
      kind: 'recording',
      bytes: recording,
    } as const;
    await sendFromElsewhere(cloud, sent);
    // Both directions have to be through before the figures are read, since the measurement is
    // about sending and fetching at once.
    while (!isMoved(id, 'PUT') || !isMoved(`there-${round}`, 'GET')) await sleep(20);
    // Leaves room for what the core still does after the last byte, so that it counts too.
    await sleep(500);
    longest.own.push((await watch()).longestMs);

    const to = cloud.objects.address('PUT', `plain-${round}`);
    // The object that sendFromElsewhere has just written, so the plain download moves the same
    // bytes as the synced one.
    const from = cloud.objects.address('GET', `sync-blobs/v1/users/${ann}/files/there-${round}`);
    longest.plain.push((await watch({ send: { file: plainFile, to }, fetch: from })).longestMs);
  }
  print({
    name: 'Recordings go to the cloud',
    means: 'The longest time in which Orvo does nothing else while 300 MB are sent and 300 MB fetched',
    value: median(longest.own),
    unit: 'ms',
    beside: { what: 'a bare transfer of the same files', value: median(longest.plain) },
    atMostTimes: 4,
  });

  const bob = await signIn(page, cloud, BOB);
  // The clock starts before the files are put into the cloud, so the result includes writing them
  // there.
  const began = performance.now();
  for (let file = 0; file < FILES; file++) {
    const bytes = Buffer.from(`Picture ${file}`);
    await sendFromElsewhere(cloud, { email: BOB, account: bob, id: `picture-${file}`, kind: 'image', bytes });
  }
  // The account id is part of each key, as in sync-blobs/v1/users/<id>/files/picture-7, which
  // keeps Ann's recordings out of the count.
  const arrived = () =>
    cloud.objects.transfers.filter(({ isDone, key }) => isDone && key.includes(bob)).length;
  while (arrived() < FILES) await sleep(200);
  print({
    name: 'Pictures from another computer',
    means: `Until ${FILES} small files of the account are here`,
    value: (performance.now() - began) / 1000,
    unit: 's',
  });
  await sleep(3000);

  const work = { without: [] as number[], with: [] as number[] };
  // Both accounts get a note with the same title and length, so the steps below are the same for
  // either and differ only in the files beside it.
  for (const account of [ann, bob]) {
    await page.evaluate((id) => window.api.accounts.select(id), account);
    await addNote(page, 'Long', 40, account);
  }
  // Runs four times for three figures. Round 0 only warms both accounts up and is not kept.
  for (let round = 0; round <= ROUNDS; round++) {
    for (const [name, account] of [
      ['without', ann],
      ['with', bob],
    ] as const) {
      await page.evaluate((id) => window.api.accounts.select(id), account);
      await page.getByRole('treeitem', { name: 'Long', exact: true }).click();
      await page.locator('[data-slate-editor] [data-slate-node="element"]').nth(3).click();
      // Opening the note and placing the cursor should be over before the count begins at the next
      // question.
      await sleep(1000);
      await watch();
      await timeKeys(page, someKeys(KEYS));
      // The work that typing sets off later, such as storing the text, belongs to its cost and
      // gets time to happen before the figures are read.
      await sleep(2500);
      const { processorMs } = await watch();
      if (round > 0) work[name].push(processorMs);
    }
  }
  print({
    name: `Typing beside ${FILES} files`,
    means: `Processor time for ${KEYS} letters in an account with so many files`,
    value: median(work.with),
    unit: 'ms',
    beside: { what: 'an account without them', value: median(work.without) },
    atMostTimes: 1.2,
  });
  await program.quit();
  await cloud.stop();
};

/**
 * Sends the transfers as JSON and resolves with the parsed answer. Passing the promise of json()
 * to resolve hands its failure on, so an answer that is not JSON rejects as a failed connection
 * does. The status code is not looked at.
 */
export function askCore(socketPath: string, transfers: PlainTransfers = {}): Promise<CoreWork> {
  return new Promise((resolve, reject) => {
    request({ socketPath, method: 'POST' }, (response) => resolve(json(response) as Promise<CoreWork>))
      .on('error', reject)
      .end(JSON.stringify(transfers));
  });
}

async function signIn(page: Page, cloud: Cloud, email: string): Promise<string> {
  await page.evaluate((to) => window.api.auth.sendCode(to), email);
  const code = cloud.accounts.codeFor(email) ?? '';
  await page.evaluate(([to, sent]) => window.api.auth.verifyCode(to, sent), [email, code] as const);
  // Runs after the code is accepted and answers the id of the account then selected, or an empty
  // string if there is none. The callers use it as the id of the account just signed in.
  return page.evaluate(async () => {
    await window.api.desktopSync.claimLocalData();
    return (await window.api.accounts.list()).selectedAccountId ?? '';
  });
}

/** Answers the reference under which the file goes up. */
function addRecording(page: Page, account: string, file: string): Promise<string> {
  return page.evaluate(
    async ([id, filePath]) => {
      // Bound to the given account, so the note lands there whichever account the window shows.
      const { lectureNotes, noteComponents } = window.api.forAccount(id);
      const note = await lectureNotes.create({ title: 'Lecture', lecture_date: '2026-03-02' });
      const recording = { note_id: note.id, component_type: 'recording', title: 'Lecture' } as const;
      return (await noteComponents.createWithFile(recording, filePath))?.file_ref_id ?? '';
    },
    [account, file] as const,
  );
}

interface SentFile {
  email: string;
  account: string;
  id: string;
  kind: 'recording' | 'image';
  bytes: Uint8Array;
}

/** As another device of the account would. */
async function sendFromElsewhere(cloud: Cloud, { email, account, id, kind, bytes }: SentFile): Promise<void> {
  // The plain download in measure builds the same key by hand, so the two have to change together.
  const r2_key = `sync-blobs/v1/users/${account}/files/${id}`;
  // The object is written before its record. The other way round, the program could hear of a file
  // that it cannot fetch yet.
  await cloud.objects.write(r2_key, bytes);
  cloud.sync.write(email, 'file_refs', id, {
    kind,
    r2_key,
    content_hash: createHash('sha256').update(bytes).digest('hex'),
    size_bytes: bytes.length,
    mime_type: kind === 'recording' ? 'audio/mpeg' : 'image/png',
    original_name: kind === 'recording' ? 'lecture.mp3' : 'picture.png',
  });
}
