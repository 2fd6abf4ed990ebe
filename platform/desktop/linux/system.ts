/*
 * Ties the Linux desktop to the `System` interface: addresses and paths are opened through
 * `xdg-open`, the theme and suspending are heard over D-Bus, and the trash, the network and URL
 * schemes are handed to their own modules. Creating it starts watching the colour scheme at once,
 * while sleep is watched from the first `onSuspend` or `onResume`. An error in either watch is
 * only logged: the theme then keeps its last value, and the sleep listeners hear nothing.
 */
import { spawn } from 'node:child_process';
import { access } from 'node:fs/promises';
import { isAbsolute, join, resolve } from 'node:path';
import type { Stop } from '#shared/emitter.ts';
import type { System } from '../desktop.ts';
import { type Buses, call, onSignal } from './bus.ts';
import { isOnline, onOnlineChanged } from './network.ts';
import { moveToTrash } from './trash.ts';
import { hasHandler, registerUrlScheme } from './url-schemes.ts';

/** `xdg-open` may stay as long as the program that it started; what fails, fails sooner than this. */
const OPENING_FAILS_WITHIN_MS = 3000;

const SETTINGS = {
  destination: 'org.freedesktop.portal.Desktop',
  path: '/org/freedesktop/portal/desktop',
  interface: 'org.freedesktop.portal.Settings',
};
const APPEARANCE = 'org.freedesktop.appearance';
const PREFERS_DARK = 1;

export function createSystem(buses: Buses, resources: string): System {
  const suspendListeners = new Set<() => void>();
  const resumeListeners = new Set<() => void>();
  let theme: 'light' | 'dark' = 'light';

  // Whatever isn't 1 is light: 0, 2, and also `undefined`, which `Number` turns into `NaN`.
  function takeColourScheme(value: unknown): void {
    theme = Number(value) === PREFERS_DARK ? 'dark' : 'light';
  }

  // Asked for in the background: nobody waits for the portal to start. Until it answers the theme is light.
  watchColourScheme(buses, takeColourScheme).catch((error) =>
    console.info('[Desktop] The theme of the desktop is not known:', error.message),
  );

  let watchingSleep = false;
  function watchSleep(): void {
    if (watchingSleep) return;
    // Set before the subscription is made, so `onSuspend` followed at once by `onResume` still
    // subscribes a single time.
    watchingSleep = true;
    onSleep(buses, (sleeping) => {
      // Goes over a copy, so a listener may add or remove others without changing this round.
      for (const listener of [...(sleeping ? suspendListeners : resumeListeners)]) listener();
    }).catch((error) => console.info('[Desktop] Suspending is not told:', error.message));
  }

  return {
    registerUrlScheme: (scheme) =>
      registerUrlScheme(scheme, {
        name: 'Orvo',
        command: [process.execPath, ...process.execArgv, resolve(process.argv[1] ?? '')],
        icon: join(resources, 'icons/orvo.png'),
      }),
    hasHandler,

    async openAddress(url) {
      // The parsed form begins with its scheme, so it can't be taken for an option.
      const address = URL.parse(url);
      if (!address) return false;
      // Without a handler `xdg-open` gives everything to a browser, which only knows these.
      const isForBrowsers = /^(https?|mailto):$/.test(address.protocol);
      // `protocol` keeps its colon: `tel:` is cut to `tel`, the form in which `hasHandler` takes a
      // scheme.
      if (!isForBrowsers && !(await hasHandler(address.protocol.slice(0, -1)))) return false;
      return open(address.href);
    },
    async openPath(path) {
      // An absolute path begins with a slash, so `xdg-open` can't read it as an option either.
      if (!isAbsolute(path) || !(await exists(path))) return false;
      return open(path);
    },
    moveToTrash: (path) => moveToTrash(path),

    isOnline,
    onOnlineChanged,
    theme: () => theme,
    onSuspend(listener) {
      watchSleep();
      return add(suspendListeners, listener);
    },
    onResume(listener) {
      watchSleep();
      return add(resumeListeners, listener);
    },
  };
}

function add<T>(listeners: Set<T>, listener: T): Stop {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

const exists = (path: string) =>
  access(path).then(
    () => true,
    () => false,
  );

function open(target: string): Promise<boolean> {
  return new Promise((answer) => {
    // Its own session: what it starts outlives Orvo.
    const opener = spawn('xdg-open', [target], { stdio: 'ignore', detached: true });
    // Still running after 3000 ms counts as opened. A later exit still calls `settle`, but a
    // promise keeps its first answer.
    const timer = setTimeout(() => answer(true), OPENING_FAILS_WITHIN_MS);
    const settle = (opened: boolean) => {
      clearTimeout(timer);
      answer(opened);
    };
    opener.once('error', () => settle(false));
    opener.once('exit', (code) => settle(code === 0));
    opener.unref();
  });
}

async function watchColourScheme(buses: Buses, take: (value: unknown) => void): Promise<void> {
  const bus = await buses.session();
  if (!bus) return;
  // Subscribed before the first read: a change between the two would otherwise be missed.
  await onSignal(
    bus,
    { ...SETTINGS, member: 'SettingChanged', firstArgument: APPEARANCE },
    (_namespace, key, value) => {
      if (key === 'color-scheme') take(value);
    },
  );
  take(await call(bus, SETTINGS, 'Read', 'ss', APPEARANCE, 'color-scheme'));
}

async function onSleep(buses: Buses, listener: (sleeping: boolean) => void): Promise<void> {
  const bus = await buses.system();
  if (!bus) return;
  // The signal comes twice: with true before the machine suspends, and with false once it is awake
  // again.
  await onSignal(
    bus,
    {
      path: '/org/freedesktop/login1',
      interface: 'org.freedesktop.login1.Manager',
      member: 'PrepareForSleep',
    },
    (sleeping) => listener(sleeping === true),
  );
}
