import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, vi } from 'vitest';
import { type DesktopSession, startDesktopSession } from './desktop-session.ts';
import { type Launch, launchProgram, type Program, startProgram, userDataOf } from './program.ts';
import { type Cloud, startCloud } from './services/cloud.ts';
import { type SoundServer, startSoundServer, type VirtualMicrophone } from './services/sound-server.ts';

export interface TestSetUp {
  /** Leads the program to a cloud: one of its own, or that of another program of the same file. */
  cloud?: true | TestedProgram;
  /** Has the cloud's files reached over https, as they are in life: only then can their bytes be checked where they lie. */
  hasSecureFiles?: true;
  /** Gives the computer a microphone, into which `program.microphone.play` speaks a sound file. */
  microphone?: true;
  /**
   * One program for all tests of the file, each of which goes on where the one before ended. Otherwise every test, and every
   * second try, begins with a program that was never used, and with a new cloud.
   */
  isShared?: true;
  /** What the first start finds: files in `userData`, settings (`store`), variables (`session.env`), answers of the cloud. */
  prepare?: (program: TestedProgram) => void | Promise<void>;
  /** What runs, from the project's folder; what `npm start` runs when absent. */
  entry?: string;
  /** Begins as a new user does, with the first steps; other tests have them behind. */
  isFirstUse?: true;
  /** False where the tests call `start` or `launch` themselves. */
  isStarted?: false;
}

/** What a busy machine needs for one step. */
const PATIENCE_MS = 60_000;
const LINES_OF_A_FAILURE = 30;

let computers = 0;

/**
 * Orvo with a desktop around it, for the tests of one file: `const program = withProgram()` at its top. Called twice, it is two
 * computers; `startHands`, `startPanel` and the like work at the first one.
 */
export function withProgram(setUp: TestSetUp = {}): TestedProgram {
  const program = new TestedProgram(setUp, computers++ > 0);
  beforeAll(async () => {
    await program.openDesktop();
    if (setUp.isShared) await program.startAnew();
  });
  beforeEach(async () => {
    if (!setUp.isShared) await program.startAnew();
    // The test before may have ended it, and so may the first try.
    else if (!program.isRunning && setUp.isStarted !== false) await program.start();
  });
  afterEach(async ({ task }) => {
    try {
      if (task.result?.state === 'fail') await program.tellOfFailure(task.name);
    } finally {
      if (!setUp.isShared) await program.remove();
    }
  });
  afterAll(() => program.closeDesktop());
  return program;
}

/** Waits until the check passes. */
export const soon = <T>(check: () => T | Promise<T>): Promise<T> =>
  vi.waitFor(check, { timeout: PATIENCE_MS, interval: 50 });

/** What `Program` has is that of the last start; `page` and `pid` are others after each. */
export class TestedProgram implements Program {
  readonly #setUp: TestSetUp;
  readonly #isSecondComputer: boolean;
  #session: DesktopSession | undefined;
  #sound: SoundServer | undefined;
  #microphone: VirtualMicrophone | undefined;
  #cloud: Cloud | undefined;
  #program: Program | undefined;
  isRunning = false;

  constructor(setUp: TestSetUp, isSecondComputer: boolean) {
    this.#setUp = setUp;
    this.#isSecondComputer = isSecondComputer;
  }

  get session(): DesktopSession {
    return there(this.#session, 'desktop');
  }

  get sound(): SoundServer {
    return there(this.#sound, 'microphone');
  }

  get microphone(): VirtualMicrophone {
    return there(this.#microphone, 'microphone');
  }

  get cloud(): Cloud {
    const { cloud } = this.#setUp;
    return cloud instanceof TestedProgram ? cloud.cloud : there(this.#cloud, 'cloud');
  }

  get userData(): string {
    return userDataOf(this.session.env);
  }

  get page(): Page {
    return this.#started.page;
  }

  get pid(): number {
    return this.#started.pid;
  }

  get ended(): Promise<number | null> {
    return this.#started.ended;
  }

  get #started(): Program {
    return there(this.#program, 'program');
  }

  pages = () => this.#started.pages();
  log = () => this.#started.log();
  quit = () => this.#started.quit();
  kill = () => this.#started.kill();

  /** Starts it once more, with everything that its last start has left. */
  async start(): Promise<void> {
    const program = await startProgram(this.session, {
      entry: this.#setUp.entry,
      isFirstUse: this.#setUp.isFirstUse,
    });
    program.page.setDefaultTimeout(PATIENCE_MS);
    this.#program = program;
    this.isRunning = true;
    void program.ended.then(() => {
      if (this.#program === program) this.isRunning = false;
    });
  }

  /** Loads the window's page once more, and waits for the new one: the old one still takes clicks for a moment. */
  async reload(): Promise<void> {
    const { page } = this;
    await page.evaluate(() => Object.assign(window, { isOldPage: true }));
    // The answer is lost when the page goes before it is sent.
    await page.evaluate(() => location.reload()).catch(() => {});
    const isNew = () => page.evaluate(() => !('isOldPage' in window)).catch(() => false);
    await soon(async () => {
      if (!(await isNew())) throw new Error('The window still shows the page from before.');
    });
  }

  /** As a click on its icon does: without waiting for a window. */
  launch(args: string[] = [], env: NodeJS.ProcessEnv = {}): Launch {
    const { entry, isFirstUse } = this.#setUp;
    return launchProgram(this.session, { entry, args, env, isFirstUse });
  }

  /** Writes settings for the next start into `storage-NAME.json`. */
  store = (name: string, values: object): void => {
    mkdirSync(this.userData, { recursive: true });
    writeFileSync(path.join(this.userData, `storage-${name}.json`), JSON.stringify(values));
  };

  /** The core draws its menus where no selector finds their entries, so keys choose; too early they go to the page. */
  menuIsOpen = () => this.page.locator('html > [popover]').waitFor({ state: 'attached' });

  /** Without the form. The cloud knows everybody who asks for a code. */
  async signIn(email = 'ann@example.com'): Promise<void> {
    const { page, cloud } = this;
    await page.evaluate((to) => window.api.auth.sendCode(to), email);
    const code = cloud.accounts.codeFor(email) ?? '';
    await page.evaluate(([to, sent]) => window.api.auth.verifyCode(to, sent), [email, code] as const);
    await page.getByRole('button', { name: `Personal notes ${email}`, exact: true }).waitFor();
  }

  /** Into the form, once it has the keyboard. */
  async typeCode(email: string, code?: string): Promise<void> {
    const { page, cloud } = this;
    await page.locator('[autocomplete="one-time-code"]:focus').waitFor();
    await page.keyboard.type(code ?? cloud.accounts.codeFor(email) ?? '');
  }

  async openDesktop(): Promise<void> {
    this.#session = await startDesktopSession({ isSecond: this.#isSecondComputer });
    if (!this.#setUp.microphone) return;
    this.#sound = await startSoundServer();
    this.#microphone = await this.#sound.addMicrophone('desk-mic', 'Desk microphone');
    Object.assign(this.#session.env, this.#sound.env);
  }

  async startAnew(): Promise<void> {
    const { cloud, hasSecureFiles, prepare, isStarted = true } = this.#setUp;
    // Each in a folder of its own: the browser of the last one may still be writing.
    this.session.env.XDG_CONFIG_HOME = mkdtempSync(path.join(this.session.folder, 'config-'));
    if (cloud === true) {
      const files = hasSecureFiles && { secureDomain: 'r2.cloudflarestorage.com' };
      this.#cloud = await startCloud(undefined, files);
      Object.assign(this.session.env, this.#cloud.objects.environment);
    }
    if (cloud) this.store('services', this.cloud.settings);
    await prepare?.(this);
    if (isStarted) await this.start();
  }

  async remove(): Promise<void> {
    await this.#program?.kill();
    this.#program = undefined;
    await this.#cloud?.stop();
    this.#cloud = undefined;
  }

  async closeDesktop(): Promise<void> {
    await this.remove();
    await this.#sound?.stop();
    await this.#session?.stop();
  }

  /** What one looks at first. It is thrown, as the summary of a long run names no more than its errors. */
  async tellOfFailure(test: string): Promise<void> {
    if (!this.#program) return;
    const file = path.join(
      tmpdir(),
      'orvo-failures',
      `${test.replace(/\W+/g, '-').slice(0, 80)}-${path.basename(this.session.env.XDG_CONFIG_HOME ?? '')}.png`,
    );
    const picture = await this.page.screenshot({ path: file, timeout: 3000 }).then(
      () => `, its window in ${file}`,
      () => '',
    );
    const words = this.log().trimEnd().split('\n').slice(-LINES_OF_A_FAILURE).join('\n');
    const shown = await Promise.race([
      whatIsShown(this.page).catch(String),
      sleep(3000, 'The window does not answer'),
    ]);
    const error = new Error(`${shown}\n---\nThe program's last words${picture}:\n${words}`);
    error.stack = error.message;
    throw error;
  }
}

/** Its texts, those that lie over others first, and where the keyboard is. */
async function whatIsShown(page: Page): Promise<string> {
  const texts = await page.locator('[role$=dialog], [role=menu], [role=alert], #root').allInnerTexts();
  const focus = await page.evaluate(() => {
    const { tagName, ariaLabel, textContent } = document.activeElement ?? document.body;
    return `${tagName} “${(ariaLabel ?? textContent).slice(0, 80)}”${document.hasFocus() ? '' : ', in a window behind others'}`;
  });
  return [`The keyboard is at ${focus}`, ...texts.reverse().map((text) => text.slice(0, 600))].join(
    '\n---\n',
  );
}

function there<T>(one: T | undefined, what: string): T {
  if (one === undefined) throw new Error(`There is no ${what}: see the options of withProgram`);
  return one;
}
