/*
 * Kills a process that keeps saving annotated slides, at many moments, and opens each library it
 * leaves behind to see that the slides file is found and whole. `killAtManyMoments` hands each run
 * to `check`, and `checkSlides` compares the file with the number of saves the process had
 * reported.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { getStoragePath } from '#main/database/paths.ts';
import { initializeDatabase } from '#main/database/start/start.ts';
import { closeDatabase } from '#main/database/store/connection.ts';
import { locateUserData } from '#main/foundation/process/user-data.ts';
import { type KilledRun, killAtManyMoments } from '#tests/killed-process.ts';
import { DatabaseService } from '../database-service.ts';

test('whenever the core dies, the slides are found with the annotations of the last save or the next, whole', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  let reportedInAll = 0;
  // One library is open at a time.
  let checking = Promise.resolve();
  // On a busy machine it takes longer until any save has ended.
  for (let withinMs = 120; reportedInAll <= 5; withinMs *= 4) {
    // The time span grows from 120 to 480 to 1920 ms and so on, until more than five saves were
    // reported in all; with fewer, the kills would hardly have met a save.
    await killAtManyMoments(join(import.meta.dirname, 'fixtures', 'annotate-until-killed.ts'), {
      times: 24,
      runs: 24,
      withinMs,
      check(run) {
        reportedInAll += run.reported.length;
        // Chained to the check before, because the user data folder and the database are shared by
        // the whole process.
        checking = checking.then(() => checkSlides(run));
        return checking;
      },
    });
  }
}, 120_000);

async function checkSlides({ folder, reported }: KilledRun): Promise<void> {
  locateUserData(() => folder);
  await initializeDatabase({ appVersion: 'test' });
  try {
    const { noteComponents } = DatabaseService.getInstance();
    const [slides] = await noteComponents.getNoteComponentsByNoteId('note');
    expect(await noteComponents.checkFileExists(slides?.id ?? '')).toBe(true);
    // Read again after the check, so that a path it may have corrected is the one opened below.
    const [found] = await noteComponents.getNoteComponentsByNoteId('note');
    // Each save writes its number at the start and at the end of the file; two different numbers
    // would mean parts of two saves. Without a match both are undefined and equal, but the next
    // expectation then fails on NaN.
    const [, first, last] =
      /^%PDF-(\d+)\n[\s\S]*\n(\d+)$/.exec(readFileSync(found?.file?.file_path ?? '', 'utf8')) ?? [];
    expect(first).toBe(last);
    // The process can die after a save is in place but before reporting it: with 3 reported, the
    // file may hold 3 or 4.
    expect([reported.length, reported.length + 1]).toContain(Number(first));
    // At most what the unfinished save has left, which the next start removes.
    expect(readdirSync(getStoragePath('slides')).length).toBeLessThanOrEqual(2);
  } finally {
    closeDatabase();
  }
}
