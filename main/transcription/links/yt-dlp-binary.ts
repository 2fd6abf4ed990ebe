import { execFile } from 'node:child_process';
import { createWriteStream } from 'node:fs';
import { access, chmod, copyFile, mkdir, readdir, rename, rm } from 'node:fs/promises';
import path from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { ReadableStream as NodeStream } from 'node:stream/web';
import { promisify } from 'node:util';
import { hashFile } from '#main/foundation/files/hash-file.ts';
import { flushFile } from '#main/foundation/files/replace-file.ts';
import { networkFetch } from '#main/foundation/network/network-fetch.ts';
import { userDataPath } from '#main/foundation/process/user-data.ts';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';

/**
 * The yt-dlp that fetches videos' captions and sound. Orvo gets the current release when somebody first imports from a
 * link. The video site changes often, so from then on yt-dlp updates itself: always a copy, which is run only if it is
 * what yt-dlp's makers have published.
 */

const UPDATE_CHECK_INTERVAL_MS = 24 * 60 * 60 * 1000;
/** A release is some 35 MB; slow lines take minutes. */
const DOWNLOAD_TIMEOUT_MS = 10 * 60 * 1000;
/** It unpacks itself at each start, which takes an old disk a while. */
const VERSION_TIMEOUT_MS = 30_000;
const UPDATE_CHANNEL = 'stable';

const EXECUTABLE_SUFFIX = process.platform === 'win32' ? '.exe' : '';
/** Versions are dates; nightly ones have a time too. */
const MANAGED_FILE = /^yt-dlp-(\d{4}\.\d{2}\.\d{2}(?:\.\d+)?)(?:\.exe)?$/;

export interface YtDlpBinary {
  readonly path: string;
  /** Missing when the program doesn't tell it. */
  readonly version?: string;
}

const folder = () => path.join(userDataPath(), 'yt-dlp');
const baseFile = () => path.join(folder(), `yt-dlp${EXECUTABLE_SUFFIX}`);
const managedFile = (version: string) => `yt-dlp-${version}${EXECUTABLE_SUFFIX}`;

/** The name under which the makers publish it for this machine. */
function releaseName(): string {
  if (process.platform === 'win32') return 'yt-dlp.exe';
  if (process.platform === 'darwin') return 'yt-dlp_macos';
  return process.arch === 'arm64' ? 'yt-dlp_linux_aarch64' : 'yt-dlp_linux';
}

// ── Which one runs ──────────────────────────────────────────────────────────────────────────────────────────────

let cleanUp: Promise<void> | null = null;
let baseDownload: Promise<void> | null = null;

/** The newest that is there; the first call may have to download it. */
export async function getYtDlpBinary(): Promise<YtDlpBinary> {
  cleanUp ??= removeSupersededUpdates();
  await cleanUp;
  const [files, installed] = await Promise.all([listFolder(), readBaseBinary()]);
  const newest = pickNewestManagedFile(files);
  const managed = newest && { path: path.join(folder(), newest.fileName), version: newest.version };
  if (installed || managed) return pickYtDlpBinary(installed, managed);
  baseDownload ??= downloadCurrentRelease().finally(() => {
    baseDownload = null;
  });
  await baseDownload;
  return (await readBaseBinary()) as YtDlpBinary;
}

function pickYtDlpBinary(base: YtDlpBinary | null, managed: Required<YtDlpBinary> | null): YtDlpBinary {
  if (!base) return managed as YtDlpBinary;
  if (!managed) return base;
  return !base.version || compareYtDlpVersions(managed.version, base.version) > 0 ? managed : base;
}

async function readBaseBinary(): Promise<YtDlpBinary | null> {
  const file = baseFile();
  try {
    await access(file);
  } catch {
    return null;
  }
  const version = await readVersion(file);
  return { path: file, ...(version && { version }) };
}

async function readVersion(program: string): Promise<string | undefined> {
  try {
    const options = { timeout: VERSION_TIMEOUT_MS, windowsHide: true };
    return (await promisify(execFile)(program, ['--version'], options)).stdout.trim() || undefined;
  } catch (error) {
    console.warn('[yt-dlp] No version can be read:', (error as Error).message);
    return undefined;
  }
}

export function compareYtDlpVersions(one: string, other: string): number {
  const [parts, others] = [one, other].map((version) => version.split('.').map(Number)) as [
    number[],
    number[],
  ];
  for (let index = 0; index < Math.max(parts.length, others.length); index++) {
    const difference = (parts[index] ?? 0) - (others[index] ?? 0);
    if (difference !== 0) return difference;
  }
  return 0;
}

export function pickNewestManagedFile(
  fileNames: readonly string[],
): { fileName: string; version: string } | null {
  let newest: { fileName: string; version: string } | null = null;
  for (const fileName of fileNames) {
    const version = MANAGED_FILE.exec(fileName)?.[1];
    if (version && (!newest || compareYtDlpVersions(version, newest.version) > 0)) {
      newest = { fileName, version };
    }
  }
  return newest;
}

const listFolder = () => readdir(folder()).catch(() => []);

async function removeSupersededUpdates(): Promise<void> {
  const newest = pickNewestManagedFile(await listFolder());
  if (newest) await removeOlderUpdates(newest.version);
}

export async function removeOlderUpdates(keepVersion: string): Promise<void> {
  for (const fileName of await listFolder()) {
    const version = MANAGED_FILE.exec(fileName)?.[1];
    if (!version || compareYtDlpVersions(version, keepVersion) >= 0) continue;
    // One that still runs goes with the next start.
    await rm(path.join(folder(), fileName), { force: true }).catch(() => {});
  }
}

// ── What its makers publish ─────────────────────────────────────────────────────────────────────────────────────

async function fetchRelease(name: string): Promise<Response> {
  const address = `${serviceSetting('ytDlpReleasesUrl')}/latest/download/${name}`;
  const reply = await networkFetch(address, { signal: AbortSignal.timeout(DOWNLOAD_TIMEOUT_MS) });
  if (!reply.ok) throw new Error(`${name} could not be downloaded (status ${reply.status})`);
  return reply;
}

/** Whether the file is the current release, bit for bit. */
async function isPublished(file: string): Promise<boolean> {
  const sums = await (await fetchRelease('SHA2-256SUMS')).text();
  const published = sums
    .split('\n')
    .map((line) => line.trim().split(/\s+\*?/))
    .find(([, name]) => name === releaseName())?.[0];
  return published !== undefined && (await hashFile(file)) === published.toLowerCase();
}

async function downloadCurrentRelease(): Promise<void> {
  await mkdir(folder(), { recursive: true });
  const scratch = path.join(folder(), `yt-dlp.download${EXECUTABLE_SUFFIX}`);
  try {
    const { body } = await fetchRelease(releaseName());
    await pipeline(Readable.fromWeb(body as NodeStream), createWriteStream(scratch));
    if (!(await isPublished(scratch))) throw new Error('The downloaded yt-dlp is not the published one');
    await chmod(scratch, 0o755);
    flushFile(scratch);
    await rename(scratch, baseFile());
  } finally {
    await rm(scratch, { force: true });
  }
}

// ── Updates ─────────────────────────────────────────────────────────────────────────────────────────────────────

let update: Promise<boolean> | null = null;

/** Whether a newer one is there now. Never fails, and without `force` asks once a day at most. */
export async function updateYtDlp({ force = false } = {}): Promise<boolean> {
  if (update) return update;
  const isDue = Date.now() - settingsStorage.get('ytDlp', 'lastUpdateCheck') >= UPDATE_CHECK_INTERVAL_MS;
  if (!isDue && !force) return false;
  update = checkAndInstall().finally(() => {
    update = null;
  });
  return update;
}

async function checkAndInstall(): Promise<boolean> {
  try {
    settingsStorage.set('ytDlp', 'lastUpdateCheck', Date.now());
  } catch {
    // It is tried again sooner than it has to be.
  }
  try {
    return await installLatest();
  } catch (error) {
    // Being offline is no fault.
    console.warn('[yt-dlp] Update failed:', error);
    return false;
  }
}

export async function installLatest(): Promise<boolean> {
  const current = await getYtDlpBinary();
  await mkdir(folder(), { recursive: true });
  const scratch = path.join(folder(), `yt-dlp.update${EXECUTABLE_SUFFIX}`);
  try {
    await copyFile(current.path, scratch);
    await chmod(scratch, 0o755);
    const options = { timeout: DOWNLOAD_TIMEOUT_MS, windowsHide: true };
    await promisify(execFile)(scratch, ['--update-to', UPDATE_CHANNEL], options).catch((error: Error) =>
      console.warn('[yt-dlp] self-update reported:', error.message),
    );
    if (!(await isPublished(scratch))) {
      console.warn('[yt-dlp] The self-update left no published release; nothing is installed');
      return false;
    }
    const version = await readVersion(scratch);
    if (!version || !MANAGED_FILE.test(managedFile(version))) return false;
    if (current.version && compareYtDlpVersions(version, current.version) <= 0) return false;
    flushFile(scratch);
    await rename(scratch, path.join(folder(), managedFile(version)));
    console.log(`[yt-dlp] Updated ${current.version ?? 'bundled'} → ${version}`);
    return true;
  } finally {
    for (const leftover of [scratch, `${scratch}.new`, `${scratch}.old`]) {
      await rm(leftover, { force: true }).catch(() => {});
    }
  }
}
