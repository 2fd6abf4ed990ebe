import { execFile, spawn } from 'node:child_process';
import { access } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';
import type { DesktopWindow, Dialogs, FileFilter, MessageBoxOptions } from '../desktop.ts';
import { keepInFrontOf } from './dialog-owner.ts';
import type { X11 } from './x11.ts';

/** Dialogs are drawn by `zenity`, a process each: they need none of Orvo's windows. */

export interface DialogsOfProgram extends Dialogs {
  /** Takes every open dialog away; they answer as cancelled. */
  close(): void;
}

/** Else a dialog without a title bears the name of the helper that draws it. */
const PROGRAM = 'Orvo';

/** Every system has it. */
const UTF8_LOCALE = 'C.UTF-8';

/** What `zenity` answers to what it can't read, such as a text beyond ASCII without a locale for it. */
const NOT_UNDERSTOOD = 255;

/** Somebody ends it, Orvo included. Other signals are its own failures, and nobody has seen a question then. */
const ENDING_SIGNALS: (NodeJS.Signals | null)[] = ['SIGTERM', 'SIGINT', 'SIGHUP', 'SIGKILL'];

/** "Lecture 12.03" has none. */
const HAS_ENDING = /\.(?=\w*[a-z])\w+$/i;

/** No path has it inside, as paths come without empty parts. */
const BETWEEN_PATHS = '//';

/** Windows that dialogs may belong to, and where they stand. */
interface Owners {
  x: X11;
  idOf(window: DesktopWindow): number | undefined;
}

export function createDialogs(owners?: Owners): DialogsOfProgram {
  const open = new Set<() => void>();

  /** What was printed and the exit code: 0 for the accepting button, 1 for every other way out. */
  function show(
    options: string[],
    parent?: DesktopWindow,
    env = withUtf8(process.env),
  ): Promise<{ accepted: boolean; text: string }> {
    // With a window that isn't seen its dialog would be hidden, too.
    const owner = parent?.isVisible() && !parent.isMinimised() ? owners?.idOf(parent) : undefined;
    const attached = owner === undefined ? [] : ['--modal', `--attach=${owner}`];
    return new Promise((resolve, reject) => {
      const dialog = spawn('zenity', [...options, ...attached], {
        stdio: ['ignore', 'pipe', 'pipe'],
        // Under Wayland a dialog can belong only to windows of its own kind, and Orvo's are those of the X server.
        env: owner === undefined ? env : { ...env, GDK_BACKEND: 'x11' },
      });
      const stopKeeping =
        owners && owner !== undefined && dialog.pid !== undefined
          ? keepInFrontOf(owners.x, owner, dialog.pid)
          : undefined;
      const end = () => dialog.kill();
      open.add(end);
      const stopWatching = parent?.on('closed', end);
      let text = '';
      let errors = '';
      dialog.stdout.setEncoding('utf8').on('data', (part) => {
        text += part;
      });
      dialog.stderr.setEncoding('utf8').on('data', (part) => {
        errors += part;
      });
      dialog.once('error', (cause) =>
        reject(new Error('No dialog can be shown: the program “zenity” can’t be started', { cause })),
      );
      dialog.once('close', (code, signal) => {
        open.delete(end);
        stopWatching?.();
        stopKeeping?.();
        // Without a display it ends like a cancelled dialog, but says so.
        const failed = signal
          ? !ENDING_SIGNALS.includes(signal)
          : code !== 0 && (code !== 1 || /(cannot|failed to) open display/i.test(errors));
        // The session may name a language that the system was never set up for.
        const isLocaleMissing = code === NOT_UNDERSTOOD && env.LC_ALL !== UTF8_LOCALE;
        if (failed && isLocaleMissing) resolve(show(options, parent, { ...env, LC_ALL: UTF8_LOCALE }));
        else if (failed)
          reject(new Error(`No dialog can be shown: ${errors.trim() || (signal ?? `code ${code}`)}`));
        else resolve({ accepted: code === 0, text: text.replace(/\n$/, '') });
      });
    });
  }

  return {
    async messageBox(options) {
      const isStacked = (options.buttons?.length ?? 0) > 2 && (await stacksButtons());
      const { parts, buttons, accept, cancel } = messageBoxParts(options, isStacked);
      const { accepted, text } = await show(parts, options.parent);
      if (accepted) return accept;
      const pressed = buttons.findIndex((label) => label === text || withoutMnemonic(label) === text);
      return text && pressed >= 0 ? pressed : cancel;
    },

    async openFiles({ title, folder, filters, multiple, folders, parent }) {
      const { accepted, text } = await show(
        [
          '--file-selection',
          `--title=${title ?? PROGRAM}`,
          ...(folder ? [`--filename=${join(folder, '/')}`] : []),
          ...(multiple ? ['--multiple', `--separator=${BETWEEN_PATHS}`] : []),
          ...(folders ? ['--directory'] : filterOptions(filters)),
        ],
        parent,
      );
      if (!accepted || !text) return null;
      return multiple ? text.split(BETWEEN_PATHS) : [text];
    },

    async saveFile({ title, suggestedPath, filters, parent }) {
      // A name alone would lie where Orvo was started from.
      let suggested = suggestedPath && resolve(homedir(), suggestedPath);
      for (;;) {
        const { accepted, text: path } = await show(
          [
            '--file-selection',
            '--save',
            '--confirm-overwrite',
            `--title=${title ?? PROGRAM}`,
            ...(suggested ? [`--filename=${suggested}`] : []),
            ...filterOptions(filters),
          ],
          parent,
        );
        if (!accepted || !path) return null;
        const extension = onlyExtension(filters);
        if (!extension || HAS_ENDING.test(path)) return path;
        const complete = `${path}.${extension}`;
        if (!(await exists(complete))) return complete;
        // The dialog asked about the name without its ending; only it can ask about replacing this file.
        suggested = complete;
      }
    },

    close() {
      for (const end of open) end();
    },
  };
}

let isStacking: Promise<boolean> | undefined;

/** From its fourth version on, `zenity` puts three buttons and more on top of each other, the last one first. */
function stacksButtons(): Promise<boolean> {
  isStacking ??= promisify(execFile)('zenity', ['--version']).then(
    ({ stdout }) => Number.parseInt(stdout, 10) >= 4,
    // Whoever shows the dialog hears why.
    () => false,
  );
  return isStacking;
}

function messageBoxParts(options: MessageBoxOptions, isStacked: boolean) {
  const kind = options.kind ?? 'info';
  const buttons = options.buttons?.length ? options.buttons : ['OK'];
  const cancel = options.cancelButton ?? buttons.length - 1;
  const preferred = options.defaultButton ?? 0;
  const label = (index: number) => buttons[index] ?? '';
  const parts = [
    '--no-markup',
    `--title=${options.title ?? PROGRAM}`,
    `--text=${[options.message, options.detail].filter(Boolean).join('\n\n')}`,
  ];
  const others = (...taken: number[]) => {
    const labels = buttons.filter((_, index) => !taken.includes(index));
    if (isStacked) labels.reverse();
    return labels.map((text) => `--extra-button=${withoutMnemonic(text)}`);
  };

  // Only questions have a cancelling button of their own; the accepting one has the focus.
  if (kind !== 'question' || buttons.length === 1) {
    const dialog = kind === 'question' ? 'info' : kind;
    parts.push(`--${dialog}`, `--ok-label=${label(preferred)}`, ...others(preferred));
    return { parts, buttons, accept: preferred, cancel };
  }
  const accept = preferred === cancel ? buttons.findIndex((_, index) => index !== cancel) : preferred;
  parts.push(
    '--question',
    `--ok-label=${withoutMnemonic(label(accept))}`,
    `--cancel-label=${withoutMnemonic(label(cancel))}`,
    ...(preferred === cancel ? ['--default-cancel'] : []),
    ...others(accept, cancel),
  );
  return { parts, buttons, accept, cancel };
}

/** A single underscore would underline the next letter; the accepting button of plain messages takes it as it is. */
const withoutMnemonic = (label: string) => label.replaceAll('_', '__');

function filterOptions(filters: FileFilter[] = []): string[] {
  return filters.map(({ name, extensions }) => {
    const patterns = extensions.map((extension) =>
      extension === '*' ? '*' : `*.${extension.replace(/[a-z]/gi, bothCases)}`,
    );
    return `--file-filter=${name.replaceAll('|', '/')} | ${patterns.join(' ')}`;
  });
}

/** Patterns tell `mp3` from `MP3`, users don't. */
const bothCases = (letter: string) => `[${letter.toLowerCase()}${letter.toUpperCase()}]`;

function onlyExtension(filters: FileFilter[] = []): string | null {
  const [extension, ...more] = filters.flatMap((filter) => filter.extensions);
  return extension && extension !== '*' && more.length === 0 ? extension : null;
}

/** Without a UTF-8 locale the dialog refuses every text beyond ASCII. */
function withUtf8(environment: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const locale = environment.LC_ALL || environment.LC_CTYPE || environment.LANG || '';
  return /utf-?8/i.test(locale) ? environment : { ...environment, LC_ALL: UTF8_LOCALE };
}

const exists = (path: string) =>
  access(path).then(
    () => true,
    () => false,
  );
