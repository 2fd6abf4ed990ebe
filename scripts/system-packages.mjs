import { spawnSync } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import path from 'node:path';

/**
 * What Orvo needs of the system besides npm packages, by Debian's names. `npm start` and `npm test` install what is
 * missing where they may.
 *
 * @typedef {object} SystemPackage
 * @property {string} name
 * @property {string} for What it is for.
 * @property {string} has A command, or a file of Debian's where the package brings none.
 * @property {() => boolean} [elsewhere] Looks for the same in a way that holds on any Linux; slower than `has`.
 * @property {boolean} [isNeeded] Without it Orvo doesn't start.
 */

const DEBIAN_BROWSER = '/usr/lib/chromium/chromium';

/** The other names by which `browser-program.ts` finds one. */
const hasBrowser = () =>
  ['chromium-browser', 'google-chrome-stable', 'google-chrome', DEBIAN_BROWSER].some(isPresent);

/** Other browsers bring their sandbox along, and where every user may make one, none is needed. */
function hasSandbox() {
  if (!isPresent(DEBIAN_BROWSER)) return isPresent('chromium') || hasBrowser();
  return process.getuid?.() !== 0 && spawnSync('unshare', ['-Ur', 'true']).status === 0;
}

/** @type {(command: string, ...args: string[]) => string} */
const outputOf = (command, ...args) => spawnSync(command, args, { encoding: 'utf8' }).stdout ?? '';

/** @type {string[] | undefined} */
let readLanguages;

/** @type {(language: string) => boolean} */
function canRead(language) {
  readLanguages ??= outputOf('tesseract', '--list-langs').split('\n');
  return readLanguages.includes(language);
}

/** @type {SystemPackage[]} */
export const programPackages = [
  { name: 'chromium', has: 'chromium', elsewhere: hasBrowser, for: 'drawing the windows', isNeeded: true },
  {
    name: 'chromium-sandbox',
    has: '/usr/lib/chromium/chrome-sandbox',
    elsewhere: hasSandbox,
    for: 'starting Chromium where the system lets only root make a sandbox',
  },
  { name: 'zenity', has: 'zenity', for: 'file and message dialogs' },
  { name: 'xdg-utils', has: 'xdg-open', for: 'opening links and files' },
  { name: 'pulseaudio-utils', has: 'parec', for: 'recording', isNeeded: true },
  { name: 'pulseaudio-utils', has: 'pactl', for: 'finding microphones', isNeeded: true },
  { name: 'ffmpeg', has: 'ffmpeg', for: 'audio and video files', isNeeded: true },
  {
    name: 'fonts-noto-cjk',
    has: '/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc',
    elsewhere: () =>
      ['ko', 'ja', 'zh'].every((language) => outputOf('fc-list', `:lang=${language}`, 'family')),
    for: 'Korean, Japanese and Chinese texts',
  },
  { name: 'procps', has: 'ps', for: 'ending programs that Orvo runs, with all that they started' },
  { name: 'tesseract-ocr', has: 'tesseract', for: 'text in pictures of slides' },
  ...['kor', 'jpn', 'chi-sim', 'chi-tra', 'deu', 'spa', 'fra', 'ita'].map((language) => ({
    name: `tesseract-ocr-${language}`,
    // The data itself lies in a folder that is named after tesseract's version.
    has: `/var/lib/dpkg/info/tesseract-ocr-${language}.list`,
    elsewhere: () => canRead(language.replace('-', '_')),
    for: 'the same in the languages of the interface',
  })),
];

/** @type {SystemPackage[]} A desktop of their own for the tests. */
export const testPackages = [
  { name: 'xvfb', has: 'Xvfb', for: 'a display of the tests’ own' },
  { name: 'openbox', has: 'openbox', for: 'a window manager on it' },
  { name: 'xclip', has: 'xclip', for: 'another program that copies and pastes' },
  { name: 'dbus', has: 'dbus-daemon', for: 'a message bus of the tests’ own' },
  { name: 'pipewire', has: 'pipewire', for: 'microphones without a sound card' },
  { name: 'wireplumber', has: 'wireplumber', for: 'the same' },
  { name: 'pipewire-pulse', has: 'pipewire-pulse', for: 'the same' },
  { name: 'poppler-utils', has: 'pdftoppm', for: 'another program that shows PDFs' },
  { name: 'gh', has: 'gh', for: 'programs that chats run' },
  { name: 'jq', has: 'jq', for: 'the same' },
  { name: 'openssl', has: 'openssl', for: 'certificates of the tests’ own' },
];

/** @type {(probe: string) => boolean} */
function isPresent(probe) {
  const isFile = path.isAbsolute(probe);
  const folders = isFile ? [''] : (process.env.PATH ?? '').split(path.delimiter);
  return folders.some((folder) => {
    try {
      accessSync(path.join(folder, probe), isFile ? constants.R_OK : constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });
}

/** @type {(packages: SystemPackage[]) => SystemPackage[]} */
const missingOf = (packages) => packages.filter(({ has, elsewhere }) => !isPresent(has) && !elsewhere?.());

/**
 * Installs what is missing, where this is Debian or one of its kin and the user may. Answers what Orvo can't start
 * without, as a text for the user; the rest is only named.
 *
 * @param {SystemPackage[]} packages
 * @returns {string | undefined}
 */
export function installSystemPackages(packages) {
  let missing = missingOf(packages);
  if (missing.length === 0) return;
  const hasApt = isPresent('apt-get');
  if (hasApt && install(namesOf(missing))) missing = missingOf(missing);
  if (missing.length === 0) return;

  const list = missing.map((one) => `  ${one.name} (${one.for})`).join('\n');
  const advice = hasApt
    ? `Please run:  sudo apt-get install ${namesOf(missing).join(' ')}`
    : 'These are their Debian names; please install them as your system does.';
  const text = `Orvo lacks some system packages:\n${list}\n\n${advice}`;
  if (missing.some(({ isNeeded }) => isNeeded)) return text;
  console.warn(`\n${text}\nUntil then it does without.\n`);
}

/** @type {(packages: SystemPackage[]) => string[]} */
const namesOf = (packages) => [...new Set(packages.map(({ name }) => name))];

/**
 * Answers whether anything may have been installed.
 *
 * @param {string[]} names
 */
function install(names) {
  const isRoot = process.getuid?.() === 0;
  // `sudo -n` never asks for a password: it either may, or says no at once.
  const mayUseSudo = !isRoot && isPresent('sudo') && spawnSync('sudo', ['-n', 'true']).status === 0;
  if (!isRoot && !mayUseSudo) return false;

  console.log(`Installing system packages: ${names.join(', ')} …`);
  /** @type {(...args: string[]) => boolean} */
  const apt = (...args) => {
    const line = ['env', 'DEBIAN_FRONTEND=noninteractive', 'apt-get', '-qq', ...args];
    const [program = '', ...rest] = isRoot ? line : ['sudo', '-n', ...line];
    const { status, stderr } = spawnSync(program, rest, { stdio: ['ignore', 'ignore', 'pipe'] });
    if (status !== 0) process.stderr.write(stderr ?? '');
    return status === 0;
  };
  /** @type {(...wanted: string[]) => boolean} */
  const add = (...wanted) => apt('install', '--yes', '--no-install-recommends', ...wanted);
  // A machine that never asked for the package lists knows no package yet.
  if (add(...names) || (apt('update') && add(...names))) return true;
  // Ubuntu, for one, lacks Chromium, and apt then installs nothing of the whole list.
  for (const name of names) add(name);
  return true;
}
