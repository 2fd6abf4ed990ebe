import { readFileSync } from 'node:fs';
import path from 'node:path';
import { openDoor, PAGE_ORIGIN } from '#bridge/server/door.ts';
import type { BridgeServer } from '#bridge/server/server.ts';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import type { Desktop, DesktopProcess } from '#platform/desktop/desktop.ts';
import { type Screen, startDesktop } from '#platform/desktop/linux/adapter.ts';
import { DEBUGGING_ARGUMENT } from '../constants.ts';

/** Answers the folder with the interface to serve, and may build it first. */
export type FindInterface = () => Promise<string>;

export interface StartedWindows {
  readonly desktop: Desktop;
  readonly bridge: BridgeServer;
}

/**
 * Starts the browser, and then the server of its pages while it comes up. What a start takes is the browser's time
 * plus whatever comes before it: nothing that can wait belongs there.
 */
export async function startWindows(
  program: DesktopProcess,
  screen: Promise<Screen>,
  findInterface: FindInterface = async () => findBuiltInterface(program),
): Promise<StartedWindows> {
  const door = await openDoor();
  const starting = startDesktop({
    screen,
    browserData: path.join(program.sessionData(), 'browser'),
    loopbackPort: door.port,
    firstPage: `${PAGE_ORIGIN}/`,
    cookie: door.cookie,
    languages: program.preferredLanguages(),
    resources: program.paths.resources,
    debuggingPort: !program.isPackaged && process.argv.includes(DEBUGGING_ARGUMENT),
  });
  const [interfaceFolder, desktop] = await Promise.all([findInterface(), starting]);
  const { startBridgeServer } = await import('#bridge/server/server.ts');
  const { connectPages } = await import('#bridge/server/events.ts');
  const bridge = await startBridgeServer({ interfaceFolder, door, framedSites: websiteOrigin() });
  connectPages(bridge.pages);
  return { desktop, bridge };
}

/** Its game is shown in a frame of the main window. */
function websiteOrigin(): string[] {
  const origin = URL.parse(serviceSetting('websiteUrl'))?.origin;
  return origin ? [origin] : [];
}

/** `npm start` builds the interface and notes which build is the current one. */
function findBuiltInterface(program: DesktopProcess): string {
  const builds = path.resolve(program.paths.resources, '../dist/interface');
  try {
    return path.join(builds, readFileSync(path.join(builds, 'current'), 'utf8').trim());
  } catch (error) {
    throw new Error('The interface is not built yet; `npm start` does it', { cause: error });
  }
}
