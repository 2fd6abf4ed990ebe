/*
 * Measures how far the program's memory rises while a recording of 600 MB is shared. It signs in
 * to a cloud started for the run, and in each of three rounds it attaches a new file to a new
 * note, shares that note while sampling the memory, and sends the same file with a bare script.
 * What counts is the growth over the level just before, not the memory as a whole.
 */
import { execFile } from 'node:child_process';
import { globSync, readFileSync, truncateSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { promisify } from 'node:util';
import { startProgram, writeServices } from '../../tests/program.ts';
import { startCloud } from '../../tests/services/cloud.ts';
import { type Benchmark, median } from './benchmark.ts';

const RECORDING_BYTES = 600 * 1024 ** 2;
const ROUNDS = 3;
const ANN = 'ann@example.com';

/** What it costs to share a long recording. */
export const measure: Benchmark = async ({ session, print }) => {
  const cloud = await startCloud();
  writeServices(session, cloud.settings);
  const program = await startProgram(session);
  const { page, pid } = program;
  await page.evaluate((to) => window.api.auth.sendCode(to), ANN);
  // Taken straight from the started cloud, after sendCode has come back.
  const code = cloud.accounts.codeFor(ANN) ?? '';
  await page.evaluate(([to, sent]) => window.api.auth.verifyCode(to, sent), [ANN, code] as const);
  // The name of the store's folder isn't known here, hence the pattern.
  const [recordings = ''] = globSync(path.join(program.userData, 'data/storage/stores/*/recordings'));

  // The kernel gives this figure in kB, so 204 800 becomes 209 715 200 bytes.
  const memory = () => Number(/VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))?.[1]) * 1024;
  const growth = { own: [] as number[], bare: [] as number[] };
  for (let round = 0; round < ROUNDS; round++) {
    const file = path.join(recordings, `lecture-${round}.mp3`);
    writeFileSync(file, '');
    // Stretches the empty file to its full length without writing 600 MB; the gap reads as zeros.
    truncateSync(file, RECORDING_BYTES);
    const noteId = await page.evaluate(async (filePath) => {
      const { lectureNotes, noteComponents } = window.api;
      const { id: note_id } = await lectureNotes.create({ title: 'Lecture', lecture_date: '2026-03-02' });
      await noteComponents.createWithFile({ note_id, component_type: 'recording', title: '' }, filePath);
      return note_id;
    }, file);

    // Read after the note and its file are in place, so that only the sharing counts.
    const before = memory();
    let most = before;
    // A peak shorter than the 20 ms between two looks can slip through. As most starts at before,
    // the growth is never negative.
    const watch = setInterval(() => {
      most = Math.max(most, memory());
    }, 20);
    const result = await page.evaluate((id) => {
      const nothing = { transcript: false, summary: false, slides: false, meeting_notes: false, memo: false };
      const selectedComponents = { ...nothing, slideAnnotations: false, audio: true };
      return window.api.shares.create(id, { selectedComponents });
    }, noteId);
    clearInterval(watch);
    // An upload that broke off would need little memory and pass for a good result.
    if (!result.success || result.audioUploadFailed) throw new Error('The recording did not get there');
    growth.own.push(most - before);

    const { url, headers } = cloud.objects.address('PUT', `bare-${round}`);
    // Runs in a fresh Node.js process, so that nothing of this benchmark's own memory mixes in.
    // The script prints one number, taken as bytes like the program's own growth.
    const args = [path.join(import.meta.dirname, '../bare-upload.ts'), file, url, JSON.stringify(headers)];
    const { stdout } = await promisify(execFile)(process.execPath, args);
    growth.bare.push(Number(stdout));
  }
  print({
    name: 'Sharing a long recording',
    means: 'How much more memory Orvo needs while 600 MB go to the web',
    value: median(growth.own) / 1024 ** 2,
    unit: 'MB',
    beside: { what: 'a bare upload', value: median(growth.bare) / 1024 ** 2 },
    atMostTimes: 1,
  });
  await program.quit();
  await cloud.stop();
};
