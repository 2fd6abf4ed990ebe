import { mkdir, rename, rm } from 'node:fs/promises';
import path from 'node:path';
import { copyToDisk } from '../../machine/disk.ts';
import type { Browser } from './browser.ts';
import type { AppWindows } from './windows.ts';

/** The browser loads into a folder of its own; a finished file goes to the place that the window's owner chose. */
export function watchDownloads({ cdp: { browser }, dataFolder }: Browser, windows: AppWindows): void {
  const folder = path.join(dataFolder, 'Unfinished downloads');
  const downloads = new Map<string, { target: Promise<string | null>; ended(place: string | null): void }>();

  // What a killed browser left half done, nobody will ask for.
  const isEmpty = rm(folder, { recursive: true, force: true }).catch((error: Error) =>
    console.warn('[Desktop] Old downloads stay:', error.message),
  );
  void isEmpty.then(() =>
    browser.tell('Browser.setDownloadBehavior', {
      behavior: 'allowAndName',
      downloadPath: folder,
      eventsEnabled: true,
    }),
  );

  browser.on('Browser.downloadWillBegin', ({ guid, frameId, url, suggestedFilename }) => {
    const window = windows.withFrame(frameId);
    // The name may come from anywhere; only its last part counts.
    const download = { url, suggestedName: path.basename(suggestedFilename) };
    const target = (window?.downloadPath(download) ?? Promise.resolve(null)).catch((error: unknown) => {
      console.error('[Desktop] No place for a download:', error);
      return null;
    });
    const ended = (place: string | null) => window?.events.emit('downloadEnded', { url, path: place });
    downloads.set(guid, { target, ended });
    void target.then((place) => {
      if (!place) browser.tell('Browser.cancelDownload', { guid });
    });
  });

  browser.on('Browser.downloadProgress', async ({ guid, state }) => {
    const download = downloads.get(guid);
    if (state === 'inProgress' || !download) return;
    downloads.delete(guid);
    const loaded = path.join(folder, guid);
    const place = state === 'completed' ? await download.target : null;
    try {
      if (place) await moveFile(loaded, place);
      else await rm(loaded, { force: true });
      download.ended(place);
    } catch (error) {
      console.error('[Desktop] A download could not be put in its place:', error);
      download.ended(null);
    }
  });
}

async function moveFile(from: string, to: string): Promise<void> {
  await mkdir(path.dirname(to), { recursive: true });
  try {
    await rename(from, to);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error;
    // Another file system: copied beside the target, so that there is never half a file under its name.
    const copy = `${to}.part`;
    await copyToDisk(from, copy);
    await rename(copy, to);
    await rm(from);
  }
}
