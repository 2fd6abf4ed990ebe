import type { Stop } from '#shared/emitter.ts';
import { getDatabasePaths, type NotesPlace } from '../paths.ts';
import { copyNotesWhenDue, findDamage } from './copies.ts';
import { helpWithDamagedNotes, type RescueShell } from './rescue.ts';

const MINUTE_MS = 60 * 1000;
/** The first moments belong to the window and the note in it. */
const CHECK_DELAY_MS = 2000;
/** After a short visit there is a copy, too. */
const FIRST_COPY_MS = MINUTE_MS;
const NEXT_COPY_MS = 30 * MINUTE_MS;

export interface CareOptions extends RescueShell {
  /** Ends Orvo and starts it again, with the copy that was put ready. */
  readonly restart: () => void;
}

/** Looks through the notes once they are open, and copies them now and then while nobody writes. */
export function careForNotes(options: CareOptions, paths: NotesPlace = getDatabasePaths()): Stop {
  let timer: NodeJS.Timeout | undefined;
  let isStopped = false;

  async function help(): Promise<void> {
    if (await helpWithDamagedNotes(paths, options, { areOpen: true })) options.restart();
  }

  async function copy(): Promise<void> {
    const outcome = await copyNotesWhenDue(paths);
    if (outcome === 'damaged') await help();
    else after(outcome === 'later' ? MINUTE_MS : NEXT_COPY_MS, copy);
  }

  async function check(): Promise<void> {
    const damage = await findDamage(paths);
    if (!damage) return after(FIRST_COPY_MS, copy);
    console.error('[Database] The notes are damaged:', damage);
    await help();
  }

  function after(milliseconds: number, work: () => Promise<void>): void {
    if (isStopped) return;
    timer = setTimeout(() => {
      work().catch((error) => console.error('[Database] The notes could not be cared for:', error));
    }, milliseconds).unref();
  }

  after(CHECK_DELAY_MS, check);
  return () => {
    isStopped = true;
    clearTimeout(timer);
  };
}
