import { readFileSync } from 'node:fs';
import path from 'node:path';
import { connectPages } from '#bridge/server/events.ts';
import { startBridgeServer } from '#bridge/server/server.ts';
import type { DesktopProcess } from '#platform/desktop/desktop.ts';
import { startDesktop } from '#platform/desktop/linux/adapter.ts';
import { DEBUGGING_ARGUMENT } from './constants.ts';
import { setDesktop } from './running.ts';

/** Starts what windows need: the server of their pages, then the browser, which goes on by itself. */
export async function startWindows(program: DesktopProcess): Promise<void> {
  const bridge = await startBridgeServer({ interfaceFolder: findInterface(program) });
  connectPages(bridge.pages);
  const desktop = startDesktop({
    browserData: path.join(program.sessionData(), 'browser'),
    loopbackPort: bridge.port,
    languages: program.preferredLanguages(),
    debuggingPort: !program.isPackaged && process.argv.includes(DEBUGGING_ARGUMENT),
  });
  setDesktop(bridge, desktop);
}

/** `npm start` builds the interface and notes which build is the current one. */
function findInterface(program: DesktopProcess): string {
  const builds = path.resolve(program.paths.resources, '../dist/interface');
  try {
    return path.join(builds, readFileSync(path.join(builds, 'current'), 'utf8').trim());
  } catch (error) {
    throw new Error('The interface is not built yet; `npm start` does it', { cause: error });
  }
}
