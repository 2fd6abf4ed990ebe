/**
 * Stands in for `parec`: a microphone before which one lecture after the other is given. It hands over the same samples
 * in the same pieces, only faster than they are spoken.
 */
import { readFileSync, writeFileSync } from 'node:fs';

/** 32-bit floats, mono, 16 kHz, heard over and over. */
export const SOUND_FILE = 'ORVO_SOUND_FILE';
/** How much faster than real time. */
export const SOUND_SPEED = 'ORVO_SOUND_SPEED';
/** Where it tells each second how many seconds of sound it has given. */
export const SOUND_PLACE = 'ORVO_SOUND_PLACE';

const BYTES_PER_MS = 64;
const PIECE_BYTES = 64 * BYTES_PER_MS;
/** The machine was held for so long: no sound is made up for that time. */
const HELD_MS = 2000;

if (process.argv[1] === import.meta.filename) {
  const sound = readFileSync(process.env[SOUND_FILE] as string);
  const speed = Number(process.env[SOUND_SPEED] ?? 1);
  let given = 0;
  let due = 0;
  let last = performance.now();
  let told = 0;
  const give = () => {
    const now = performance.now();
    if (now - last < HELD_MS) due += (now - last) * speed * BYTES_PER_MS;
    last = now;
    while (given + PIECE_BYTES <= due) {
      const place = given % sound.length;
      process.stdout.write(sound.subarray(place, place + PIECE_BYTES));
      given += Math.min(PIECE_BYTES, sound.length - place);
    }
    if (now - told < 1000) return;
    told = now;
    writeFileSync(process.env[SOUND_PLACE] as string, String(given / BYTES_PER_MS / 1000));
  };
  setInterval(give, 10);
  process.stdout.on('error', () => process.exit());
}
