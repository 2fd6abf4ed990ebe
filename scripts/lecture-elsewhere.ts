/** The lecture as a microphone hears it elsewhere than in a studio. */
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { readLecture, textOf } from '../tests/lecture.ts';

const fixtures = path.resolve(import.meta.dirname, '../tests/fixtures');
const lecture = path.join(fixtures, 'lecture/lecture.flac');
const spanish = path.join(fixtures, 'spanish/lecture');
/** In the pause between the lecturer and a student's question. */
const GUESTS_AFTER_SECONDS = 69.8;

/** A hall whose echo takes half a second to fade, and is about as loud as the voice itself. */
const ECHO = 'if(eq(n,0),1,0.08*(2*random(0)-1)*exp(-6.9*t/0.5))';

/** Each writes a sound file; the same one each time. */
export const placesOfLecture = {
  withEcho(file: string): void {
    const filter = '[0]volume=-9dB[voice];[voice][1]afir=gtype=none';
    make(file, ['-i', lecture, '-f', 'lavfi', '-i', `aevalsrc='${ECHO}':s=16000:d=1`, '-lavfi', filter]);
  },

  /** 15 dB softer than the voices. */
  withNoise(file: string): void {
    const noise = 'anoisesrc=c=pink:r=16000:s=1:a=1,volume=-26.5dB';
    const filter = 'amix=duration=first:normalize=0';
    make(file, ['-i', lecture, '-f', 'lavfi', '-i', noise, '-lavfi', filter]);
  },

  withSpanishInside(file: string): void {
    const filter =
      `[0]atrim=end=${GUESTS_AFTER_SECONDS}[before];[1]atrim=start=${GUESTS_AFTER_SECONDS}[after];` +
      '[2]aresample=16000[guests];[before][guests][after]concat=n=3:v=0:a=1';
    make(file, ['-i', lecture, '-i', lecture, '-i', `${spanish}.ogg`, '-lavfi', filter]);
  },
};

/** What is said in the last one. */
export function textWithSpanishInside(): string {
  const { turns } = readLecture();
  const before = turns.filter(({ to }) => to < GUESTS_AFTER_SECONDS);
  const after = turns.slice(before.length);
  return [textOf({ turns: before }), readFileSync(`${spanish}.txt`, 'utf8'), textOf({ turns: after })].join(
    ' ',
  );
}

function make(file: string, args: readonly string[]): void {
  execFileSync('ffmpeg', ['-y', '-v', 'error', ...args, '-ar', '16000', '-ac', '1', file]);
}
