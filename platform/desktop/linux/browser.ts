import { type ChildProcess, spawn } from 'node:child_process';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { OWN_WINDOW } from '#platform/audio/linux/constants.ts';
import { findBrowser, isSnap } from './browser-program.ts';
import { Cdp } from './cdp.ts';

export interface BrowserOptions {
  /** Where the browser keeps its profiles. */
  dataFolder: string;
  /** `*.localhost` leads to this port of the loopback address, so that origins are the same after every start. */
  loopbackPort: number;
  scaleFactor: number;
  /** The languages that pages see, best first. */
  languages: string[];
  /** What the first window shows; nothing when absent. */
  firstPage?: string;
  /** Lets tests look in with tools of their own; the port stands in `DevToolsActivePort` in the data folder. */
  debuggingPort?: boolean;
  /** For tests: the file in which the browser writes down whom it looks for and asks. */
  networkLog?: string;
}

/** The address of the blank page in which a window starts. `about:blank` won't do: it opens a new-tab page. */
export const BLANK_PAGE = 'data:text/html,';

/** The profile of Orvo's own pages. */
export const MAIN_PROFILE = 'Default';

/** Nothing listens there (it is the port of the old discard service): who is sent there, reaches nobody. */
export const NOWHERE = '127.0.0.1:9';

/** What a browser does beside showing pages, and a note taker's window has no business doing. */
const UNWANTED_FEATURES = [
  'AutofillServerCommunication',
  // Files that come this way run without the compiled code which the browser keeps of them: twice the work at a start.
  'BackgroundResourceFetch',
  // It measures each page again and again, so as to freeze some. Ours must go on.
  'CPUMeasurementInFreezingPolicy',
  'CertificateTransparencyComponentUpdater',
  'DialMediaRouteProvider',
  // A thread in each process that looks now and then whether another one hangs, and tells only its maker.
  'EnableHangWatcher',
  'GlobalMediaControls',
  'InterestFeedContentSuggestions',
  'MediaRouter',
  'MemoryMeasurementInFreezingPolicy',
  'NetworkTimeServiceQuerying',
  'OptimizationHints',
  // A process in advance for the next page, while the first one still starts; windows here share one.
  'SpareRendererForSitePerProcess',
  'Translate',
];

export class Browser {
  readonly cdp: Cdp;
  readonly pid: number;
  readonly dataFolder: string;
  readonly firstPage: string;
  /** Settled when the process has ended, whoever ended it. */
  readonly ended: Promise<void>;
  readonly #child: ChildProcess;
  readonly #program: string;
  readonly #options: BrowserOptions;
  #isEnding = false;

  /** Starts the browser with a first window, which nobody sees before it is asked for. */
  constructor(options: BrowserOptions) {
    this.#options = options;
    this.dataFolder = options.dataFolder;
    this.firstPage = options.firstPage ?? BLANK_PAGE;
    this.#program = findBrowser();
    writePreferences(options.dataFolder, MAIN_PROFILE, preferences);
    // Without a name the browser would take the profile that was used last, perhaps one of an untrusted page.
    const flags = [
      ...sharedFlags(options),
      '--remote-debugging-pipe',
      ...startPage(MAIN_PROFILE, this.firstPage),
    ];
    if (options.networkLog) flags.push(`--log-net-log=${options.networkLog}`);
    if (options.debuggingPort) flags.push('--remote-debugging-port=0');
    this.#child = spawn(this.#program, flags, {
      // Descriptors 3 and 4 are the pipe that the browser is driven over. It ends itself when they close.
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
      // Ctrl+C in a terminal ends a whole group of processes; the pages still have to save what was typed last.
      detached: true,
      env: {
        ...process.env,
        PULSE_PROP: `${process.env.PULSE_PROP ?? ''} ${OWN_WINDOW.name}=${OWN_WINDOW.value}`,
        // What it borrows from the desktop's toolkit would scale once more, and grow helper windows of a page's size.
        GDK_SCALE: '1',
      },
    });
    this.ended = new Promise((resolve) => {
      this.#child.once('exit', (code) => {
        if (code && isSnap(this.#program)) {
          console.error(
            '[Desktop] Chromium ended. It is a snap, which may do little; Google Chrome does as well.',
          );
        }
        resolve();
      });
      this.#child.once('error', (error) => {
        console.error('[Desktop] The browser could not be started:', error);
        resolve();
      });
    });
    void this.ended.then(() => {
      this.#isEnding = true;
    });
    this.pid = this.#child.pid ?? 0;
    this.cdp = new Cdp(this.#child.stdio[4] as Readable, this.#child.stdio[3] as Writable);
  }

  /** Asks the running browser for one more blank window: a second start hands its arguments over and ends. */
  openBlankWindow(profile: string): void {
    // It would start a browser of its own, which nobody ends.
    if (this.#isEnding || this.cdp.isClosed) throw new Error('The browser has ended');
    const child = spawn(this.#program, [...sharedFlags(this.#options), ...startPage(profile, BLANK_PAGE)], {
      stdio: 'ignore',
    });
    child.on('error', (error) => console.error('[Desktop] No further window could be opened:', error));
  }

  /** The program that the preferences of a profile are for must not have opened it yet. */
  prepareProfile(profile: string, extra: PreferenceTree): void {
    writePreferences(this.#options.dataFolder, profile, merge(preferences, extra));
  }

  async close(): Promise<void> {
    this.#isEnding = true;
    if (this.pid === 0) return;
    const forced = setTimeout(() => this.#child.kill('SIGKILL'), 3000);
    this.cdp.browser.send('Browser.close').catch(() => this.#child.kill());
    await this.ended;
    clearTimeout(forced);
    this.cdp.close();
  }
}

function startPage(profile: string, url: string): string[] {
  return [`--profile-directory=${profile}`, `--app=${url}`];
}

function sharedFlags(options: BrowserOptions): string[] {
  const flags = [
    `--user-data-dir=${options.dataFolder}`,
    `--host-resolver-rules=MAP *.localhost 127.0.0.1:${options.loopbackPort}`,
    '--ozone-platform=x11',
    `--force-device-scale-factor=${options.scaleFactor}`,
    '--class=Orvo',
    '--no-first-run',
    '--no-default-browser-check',
    '--no-pings',
    '--noerrdialogs',
    '--hide-crash-restore-bubble',
    '--password-store=basic',
    '--disable-background-networking',
    '--disable-breakpad',
    '--disable-client-side-phishing-detection',
    '--disable-component-update',
    '--disable-default-apps',
    '--disable-domain-reliability',
    '--disable-search-engine-choice-screen',
    '--disable-sync',
    `--disable-features=${UNWANTED_FEATURES.join()}`,
    // The browser would tell its maker of every start: it asks who is signed in there, and for parts of its own.
    `--gaia-url=http://${NOWHERE}`,
    `--translate-ranker-model-url=http://${NOWHERE}`,
    `--component-updater=url-source=http://${NOWHERE}`,
    // Seconds after each start it would sign up for messages from its maker, and ask what it may offer in its search.
    `--gcm-checkin-url=http://${NOWHERE}`,
    `--gcm-registration-url=http://${NOWHERE}`,
    `--gcm-mcs-endpoint=http://${NOWHERE}`,
    `--google-base-url=http://${NOWHERE}`,
    // The first page waits for the network; in a process of its own that takes longer to come up.
    '--enable-features=NetworkServiceInProcess2',
    // Every request for a window comes to us, also those without a click; none gets one.
    '--disable-popup-blocking',
    '--autoplay-policy=no-user-gesture-required',
    // Recording and transcription go on while the window is covered.
    '--disable-background-timer-throttling',
    '--disable-backgrounding-occluded-windows',
    '--disable-renderer-backgrounding',
    // Room (in MB) for what a page makes while it starts; with the usual one it is tidied up several times meanwhile.
    '--js-flags=--min-semi-space-size=16',
    // Hides the bar that warns of some of these flags above each window.
    '--test-type',
  ];
  if (options.languages.length > 0) {
    flags.push(`--lang=${options.languages[0]}`, `--accept-lang=${options.languages.join()}`);
  }
  // The sandbox doesn't work for root.
  if (process.getuid?.() === 0) flags.push('--no-sandbox');
  return flags;
}

export interface PreferenceTree {
  [name: string]: boolean | number | string | PreferenceTree;
}

/** What the command line can't switch off. */
const preferences: PreferenceTree = {
  browser: { custom_chrome_frame: false, has_seen_welcome_page: true },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
  safebrowsing: { enabled: false },
  search: { suggest_enabled: false },
  alternate_error_pages: { enabled: false },
  net: { network_prediction_options: 2 },
  profile: {
    password_manager_enabled: false,
    exit_type: 'Normal',
    // 1 allows, 2 refuses, both without a question to the user, who wouldn't know who asks.
    default_content_setting_values: {
      clipboard: 1,
      media_stream_mic: 1,
      media_stream_camera: 2,
      geolocation: 2,
      notifications: 2,
    },
  },
};

function merge(base: PreferenceTree, extra: PreferenceTree): PreferenceTree {
  const merged = { ...base };
  for (const [name, value] of Object.entries(extra)) {
    const old = merged[name];
    merged[name] = typeof value === 'object' && typeof old === 'object' ? merge(old, value) : value;
  }
  return merged;
}

function writePreferences(dataFolder: string, profile: string, wanted: PreferenceTree): void {
  const file = path.join(dataFolder, profile, 'Preferences');
  let stored: PreferenceTree = {};
  try {
    stored = JSON.parse(readFileSync(file, 'utf8')) as PreferenceTree;
  } catch {
    // A new profile, or a damaged file, which the browser would start afresh too.
    mkdirSync(path.dirname(file), { recursive: true, mode: 0o700 });
  }
  writeFileSync(file, JSON.stringify(merge(stored, wanted)));
}
