/*
 * Takes a packaged program from the update feed to an installed new version. `#check` reads the
 * feed, compares versions and downloads; the verified package waits in `#downloaded` until
 * `#install` verifies it once more and hands it to an installer that acts after the program's
 * exit. `restartAndInstall()` then quits, while `stop()`, called when the program ends anyway,
 * doesn't. State changes go through `#change`, which broadcasts them. `installNow()` downloads and
 * installs by the same steps but leaves the state alone.
 */
import path from 'node:path';
import type { AppUpdateState } from '#bridge/contract/update.ts';
import { safeBroadcast } from '#bridge/server/events.ts';
import { setQuitting } from '#main/foundation/process/quitting.ts';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { isRecordingNow } from '#main/speech/recording/recording-orchestrator.ts';
import type { DesktopProcess } from '#platform/desktop/desktop.ts';
import { findUpdateInstaller, type UpdateInstaller } from '#platform/updates/installer.ts';
import { UPDATE_CHECK_INTERVAL_MS } from '../constants.ts';
import {
  type DownloadedUpdate,
  downloadUpdate,
  findDownloadedUpdate,
  readFeed,
  verifyUpdate,
} from './packages.ts';

type Program = Pick<DesktopProcess, 'version' | 'isPackaged' | 'userData' | 'quit'>;

/** Finds, downloads and installs new versions of a packaged Orvo. What it does is told to all windows. */
export class AppUpdater {
  readonly #program: Program;
  readonly #installer: UpdateInstaller | null;
  /**
   * Replaced as a whole by `#change`. `justUpdatedFrom` lasts for the whole run, because the other
   * changes don't name it.
   */
  #state: AppUpdateState = {
    status: 'idle',
    version: null,
    progressPercent: null,
    errorMessage: null,
    justUpdatedFrom: null,
  };
  /**
   * A verified package that waits for installation. While it is set, `#check` reports it as ready
   * and doesn't ask the feed.
   */
  #downloaded: DownloadedUpdate | null = null;
  #isChecking = false;
  /**
   * Keeps `stop()` from handing the package over a second time after `restartAndInstall()` has
   * quit.
   */
  #isInstallArranged = false;
  #timer: NodeJS.Timeout | undefined;

  constructor(program: Program, installer: UpdateInstaller | null) {
    this.#program = program;
    this.#installer = installer;
  }

  getState(): AppUpdateState {
    return this.#state;
  }

  async start(): Promise<void> {
    // Comes before the returns below, so that the version is noted in development and without a
    // feed too.
    this.#noticeUpdate();
    if (!this.#program.isPackaged) {
      console.log('[AppUpdate] Skipping auto-updates in development mode');
      return;
    }
    if (!this.#installer || !this.#feed()) return;
    const found = await findDownloadedUpdate(this.#folder(), this.#key());
    // The folder still holds the package after it was installed; its version then equals the
    // running one and must not be offered again.
    if (found && isNewer(found.version, this.#program.version)) this.#downloaded = found;
    this.#timer = setInterval(() => void this.#check(false), UPDATE_CHECK_INTERVAL_MS);
    console.log(`[AppUpdate] Checking for updates every ${UPDATE_CHECK_INTERVAL_MS / 1000} seconds`);
    // With a package found above, this goes straight to 'ready' without a request.
    void this.#check(false);
  }

  /** The user asks. Answers at once; the windows hear what comes of it. */
  checkNow(): AppUpdateState {
    const isBusy = this.#state.status === 'checking' || this.#state.status === 'downloading';
    // `#check` runs up to its first `await` before it returns, so the state returned below already
    // says 'checking'.
    if (this.#program.isPackaged && !isBusy) void this.#check(true);
    return this.#state;
  }

  async restartAndInstall(): Promise<void> {
    if (this.#state.status !== 'ready') return;
    if (isRecordingNow()) {
      console.log('[AppUpdate] Ignoring restart-and-install while recording');
      return;
    }
    try {
      await this.#install({ restart: true });
    } catch (error) {
      // It may have been damaged meanwhile; the next check gets it anew.
      this.#downloaded = null;
      // Passing true puts the error into the state for the windows; a background failure would
      // only be logged.
      this.#fail(error, true);
    }
  }

  /** For a start that only an update can help: true once Orvo ends for it. */
  async installNow(): Promise<boolean> {
    const feed = this.#feed();
    if (!this.#program.isPackaged || !this.#installer || !feed) return false;
    try {
      const update = await readFeed(feed);
      if (!isNewer(update.version, this.#program.version)) return false;
      this.#downloaded = await this.#download(update, () => {});
      await this.#install({ restart: true });
      return true;
    } catch (error) {
      console.error('[AppUpdate] Startup update failed:', error);
      return false;
    }
  }

  /** Orvo ends: what is ready is installed meanwhile, and is there at the next start. */
  async stop(): Promise<void> {
    // Cleared first, so that no timed check begins while the package is being handed over.
    clearInterval(this.#timer);
    // Does nothing if an installation is arranged already. An error of the verification or the
    // installer reaches the caller.
    if (this.#downloaded) await this.#install({ restart: false });
  }

  #noticeUpdate(): void {
    const { version } = this.#program;
    const before = settingsStorage.get('settings', 'lastRunVersion');
    if (before && isNewer(version, before)) this.#change({ justUpdatedFrom: before });
    // Stored after a step back too: after 1.10.0 and then 1.9.5, a start of 1.9.6 counts as an
    // update from 1.9.5.
    if (before !== version) settingsStorage.set('settings', 'lastRunVersion', version);
  }

  async #check(isManual: boolean): Promise<void> {
    const feed = this.#feed();
    if (!this.#installer || !feed) return this.#fail(new Error('Updater is not available'), isManual);
    if (this.#downloaded) return this.#becomeReady(this.#downloaded);
    if (this.#isChecking) {
      console.log('[AppUpdate] A check is under way already');
      return;
    }
    // No `await` lies between the test above and this line, so two checks can't both get past it
    // and write into the same folder.
    this.#isChecking = true;
    this.#change({ status: 'checking', version: null, errorMessage: null });
    try {
      const update = await readFeed(feed);
      if (!isNewer(update.version, this.#program.version)) {
        this.#change({ status: 'idle', errorMessage: null });
        return;
      }
      this.#change({ status: 'downloading', version: update.version, progressPercent: 0 });
      this.#downloaded = await this.#download(update, (progressPercent) => {
        // Many chunks fall within one percent: of 850,000 bytes that is 8,500. Without the
        // comparison each chunk would be broadcast to all windows.
        if (progressPercent !== this.#state.progressPercent) this.#change({ progressPercent });
      });
      this.#becomeReady(this.#downloaded);
    } catch (error) {
      this.#fail(error, isManual);
    } finally {
      this.#isChecking = false;
    }
  }

  #download(update: Parameters<typeof downloadUpdate>[0], onProgress: (percent: number) => void) {
    return downloadUpdate(update, { folder: this.#folder(), key: this.#key(), onProgress });
  }

  #becomeReady({ version }: DownloadedUpdate): void {
    this.#change({ status: 'ready', version, progressPercent: null, errorMessage: null });
    if (process.env.ORVO_AUTOUPDATE_TEST_INSTALL !== 'true') return;
    // Put off so that `#check` ends first and resets `#isChecking`.
    setImmediate(() => {
      console.log('[AppUpdate] Restarting to install test update');
      void this.restartAndInstall();
    });
  }

  async #install({ restart }: { restart: boolean }): Promise<void> {
    if (!this.#installer || !this.#downloaded || this.#isInstallArranged) return;
    // Set before the first `await`, so a second call during the verification returns at once.
    this.#isInstallArranged = true;
    try {
      // The package may have been on the disk since an earlier start, so the check made after the
      // download isn't enough.
      await verifyUpdate(this.#downloaded, this.#key());
      await this.#installer.installAfterExit(this.#downloaded.file, { restart });
    } catch (error) {
      // Reset, or no later attempt in this run could install anything.
      this.#isInstallArranged = false;
      throw error;
    }
    if (!restart) return;
    setQuitting();
    this.#program.quit();
  }

  #fail(error: unknown, isManual: boolean): void {
    if (isManual) {
      const errorMessage = error instanceof Error ? error.message : String(error);
      this.#change({ status: 'error', version: null, progressPercent: null, errorMessage });
      return;
    }
    console.debug('[AppUpdate] Background update check failed:', error);
    // Goes back to 'idle' only from the states a check sets itself; a 'ready' or an 'error' shown
    // earlier stays.
    const { status } = this.#state;
    if (status === 'checking' || status === 'downloading') {
      this.#change({ status: 'idle', version: null, progressPercent: null });
    }
  }

  #change(change: Partial<AppUpdateState>): void {
    // A new object each time, so states handed out before don't change. Windows get the whole
    // state and need not piece changes together.
    this.#state = { ...this.#state, ...change };
    safeBroadcast('update:stateChanged', this.#state);
  }

  /**
   * Without a key no package could be verified, so a missing key counts as a missing feed and
   * turns checks off.
   */
  #feed = () => (this.#key() === '' ? '' : serviceSetting('updateFeedUrl'));
  #key = () => serviceSetting('updateKey');
  #folder = () => path.join(this.#program.userData(), 'updates');
}

/** Numbers in versions count as numbers: 1.10.0 comes after 1.9.5. */
const isNewer = (version: string, than: string) => version.localeCompare(than, 'en', { numeric: true }) > 0;

/** Only an Orvo that was installed can be exchanged, and only where somebody does it. */
export const canUpdate = ({ isPackaged, platform }: Pick<DesktopProcess, 'isPackaged' | 'platform'>) =>
  isPackaged && findUpdateInstaller(platform) !== null;

/**
 * Where the platform has no installer, null is passed on: `start()` then only notes the version,
 * and a check by the user in a packaged program reports an error.
 */
export function createAppUpdater(program: DesktopProcess): AppUpdater {
  return new AppUpdater(program, findUpdateInstaller(program.platform));
}
