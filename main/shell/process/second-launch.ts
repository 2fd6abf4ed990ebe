import type { App } from '#main/foundation/app.ts';
import { URL_SCHEME } from '#main/foundation/constants.ts';
import { BACKGROUND_LAUNCH_ARGUMENT } from '../constants.ts';

/** The first argument that is one of Orvo's own links. */
export function findDeepLink(commandLine: readonly string[]): string | undefined {
  return commandLine.find((argument) => argument.startsWith(`${URL_SCHEME}://`));
}

/** Starting Orvo again brings up the window that is there, with the link that it was started for. */
export function answerSecondLaunches(
  { program, mainWindow }: Pick<App, 'program' | 'mainWindow'>,
  openDeepLink: (url: string) => void,
): void {
  program.onSecondInstance(async (commandLine) => {
    if (commandLine.includes(BACKGROUND_LAUNCH_ARGUMENT)) return;
    const window = mainWindow.get();
    if (!window) return;
    if (window.isMinimised()) await window.restore();
    await window.show();
    await window.focus();
    const link = findDeepLink(commandLine);
    if (link) openDeepLink(link);
  });
}
