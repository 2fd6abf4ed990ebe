/*
 * Records a virtual microphone and the computer's sound in real time within this process, and
 * checks how far the beeps in the finished file stray from their places and how much processor
 * time the work took. Chunks go from the mixer through a chain of promises to the recorder, and
 * that chain has to run dry before the recorder stops. Beside it, parec and ffmpeg record the same
 * devices as a yardstick for the processor time. Everything is written to a temporary folder that
 * is removed at the end.
 */
import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { Writable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import { getAudioMixerService } from '#main/audio/capture/audio-mixer.ts';
import { connectAudioSystem } from '#main/audio/capture/audio-system.ts';
import { getAudioRecordingService } from '#main/audio/encoding/live-encoder.ts';
import { findBeeps } from '#main/audio/encoding/test-sound.ts';
import { buildLiveMp3EncoderArgs } from '#main/audio/files/recording-format.ts';
import { databasePathsIn, ensureApplicationDataDirectories } from '#main/database/paths.ts';
import { locateUserData } from '#main/foundation/process/user-data.ts';
import { createAudioSystem } from '#platform/audio/linux/adapter.ts';
import { SAMPLE_RATE } from '#shared/audio-chunk.ts';
import { startSoundServer } from '#tests/services/sound-server.ts';
import type { Benchmark } from './benchmark.ts';

/**
 * The length of the played sound, the wait, the number of beeps expected and the printed figures
 * all follow from this.
 */
const MINUTES = Number(process.env.BENCH_RECORDING_MINUTES ?? 3);
/** A beep each ten seconds, in the computer's sound five seconds after that of the microphone. */
const BEEP_SECONDS = 10;
/**
 * The unit in which /proc gives processor times.
 */
const CLOCK_TICKS_PER_SECOND = 100;

/** Records the microphone and the computer's sound for three minutes, in real time. */
export const measure: Benchmark = async ({ print }) => {
  const folder = mkdtempSync(path.join(tmpdir(), 'orvo-bench-'));
  // Has the application keep its data in the temporary folder, and comes before its services are
  // fetched.
  locateUserData(() => folder);
  ensureApplicationDataDirectories(databasePathsIn(folder));
  const sound = await startSoundServer();
  // Kept so that the finally block can put it back, also after a failure.
  const { log } = console;
  console.log = () => {};
  const playing = new AbortController();
  const plain: ChildProcess[] = [];
  try {
    const microphone = await sound.addMicrophone('bench-mic');
    connectAudioSystem(createAudioSystem());
    const [mixer, recorder] = [getAudioMixerService(), getAudioRecordingService()];
    const { filePath } = await recorder.start({ noteId: 'bench' });
    // Each chunk waits for the one before it, so they reach the recorder in the order in which
    // they came, even when one takes long to be written.
    let writes = Promise.resolve();
    mixer.on('audioChunk', (chunk) => {
      writes = writes.then(() => recorder.addChunk(chunk));
    });
    await mixer.start({ includeSystemAudio: true });
    plain.push(...startPlainRecording(microphone.id, `${sound.speakers.id}.monitor`, folder));

    // The microphone beeps at 0, 10, 20 s and so on, the speakers at 5, 15, 25 s, so the beeps of
    // the two alternate in the recording.
    void microphone.play(makeBeeps(folder, 0), playing.signal);
    void sound.speakers.play(makeBeeps(folder, BEEP_SECONDS / 2), playing.signal);
    // What starting up costs is over by then, and both readings of processor time begin at the
    // same moment.
    await wait(2000);
    const [ownBefore, plainBefore] = [process.cpuUsage(), processorSeconds(plain)];
    await wait(MINUTES * 60_000);
    const { user, system } = process.cpuUsage(ownBefore);
    const plainSeconds = processorSeconds(plain) - plainBefore;
    // The order matters: first no new chunks, then the waiting ones are written, and only then is
    // the file finished.
    await mixer.stop();
    await writes;
    await recorder.stop();

    const beeps = findBeeps(filePath);
    // The players of the two sources began a moment apart, so each is measured by its own first beep.
    const drifts = beeps.map((beep, index) => {
      // Even places belong to the microphone, odd ones to the speakers. With beeps at 2000, 7100,
      // 12 000 and 17 130 ms, the last has index 3 and 7100 as its first beep: 17 130 - 7100 - 1 ×
      // 10 000 leaves a drift of 30 ms.
      const first = beeps[index % 2] ?? 0;
      return Math.abs(beep - first - Math.floor(index / 2) * BEEP_SECONDS * 1000);
    });
    // Two sources with a beep each ten seconds make 12 a minute, so three minutes need at least
    // 35, with one to spare for the edges. A beep lost in between would also swap even and odd
    // places, and the drifts would mean nothing.
    if (beeps.length < MINUTES * 12 - 1) throw new Error(`Only ${beeps.length} beeps were recorded`);
    print({
      name: 'Sound stays in time',
      means: `How far the recording is off after ${MINUTES} minutes`,
      value: Math.max(...drifts),
      unit: 'ms',
    });
    // cpuUsage counts in microseconds, hence the division by a million before that by the minutes.
    print({
      name: 'Recording',
      means: 'Processor time for the microphone and the computer’s sound together',
      value: (user + system) / 1e6 / MINUTES,
      unit: 's a minute',
      beside: { what: 'bare programs that record and store sound', value: plainSeconds / MINUTES },
    });
  } finally {
    console.log = log;
    playing.abort();
    for (const program of plain) program.kill();
    await sound.stop();
    rmSync(folder, { recursive: true });
  }
};

function makeBeeps(folder: string, offsetSeconds: number): string {
  const file = path.join(folder, `beeps-${offsetSeconds}.wav`);
  // A tone of a tenth of a second at half volume, silence otherwise. The quotes are meant for
  // ffmpeg, since no shell is involved: without them the commas would end the filter.
  const beeps = `aevalsrc='if(lt(mod(t+${BEEP_SECONDS - offsetSeconds},${BEEP_SECONDS}),0.1),sin(5000*t)/2,0)'`;
  // Ten seconds more than are measured, so that the sound outlasts the two seconds of waiting
  // before.
  const input = `${beeps}:s=${SAMPLE_RATE}:d=${MINUTES * 60 + 10}`;
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', input, file]);
  return file;
}

/** What the recording needs of others in any case: both sources read, one of them encoded. */
function startPlainRecording(microphone: string, monitor: string, folder: string): ChildProcess[] {
  // Takes the application's own encoder arguments, except that a file replaces the last one.
  const encoder = spawn(
    'ffmpeg',
    [...buildLiveMp3EncoderArgs().slice(0, -1), path.join(folder, 'plain.mp3')],
    { stdio: ['pipe', 'ignore', 'ignore'] },
  );
  // They write past this process, which would be charged for it.
  const read = (device: string, output: Writable | 'ignore') =>
    spawn(
      'parec',
      [`--device=${device}`, '--format=s16le', `--rate=${SAMPLE_RATE}`, '--channels=1', '--latency-msec=20'],
      { stdio: ['ignore', output, 'ignore'] },
    );
  // The microphone's sound goes straight into the encoder, that of the speakers is read and
  // dropped. All three are returned, so that their time can be summed and they can be killed.
  return [encoder, read(microphone, encoder.stdin), read(monitor, 'ignore')];
}

function processorSeconds(programs: readonly ChildProcess[]): number {
  const ticks = programs.map(({ pid }) => {
    // The program's name stands in parentheses and may contain spaces, so splitting begins behind
    // it. Index 0 is then the third field of the line, and 11 and 12 are the time spent in user
    // and in kernel mode: 250 and 50 ticks make 3 s. The programs must still be running, or there
    // is no file to read.
    const fields = readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ')[1]?.split(' ') ?? [];
    return Number(fields[11]) + Number(fields[12]);
  });
  return ticks.reduce((sum, one) => sum + one, 0) / CLOCK_TICKS_PER_SECOND;
}
