import type { BridgeServer } from '#bridge/server/server.ts';
import type { Desktop, DesktopProcess } from '#platform/desktop/desktop.ts';

/**
 * What this process runs on. Services that `main/app.ts` makes get their parts handed over; code without such a
 * place, as in operations of windows, asks here.
 */
let program: DesktopProcess | null = null;
let bridge: BridgeServer | null = null;
let desktop: Desktop | null = null;
let starting: Promise<Desktop> | null = null;

export function setProcess(running: DesktopProcess): void {
  program = running;
}

/** The desktop takes longest to start; whatever needs no window goes on meanwhile. */
export function setDesktop(startingDesktop: Promise<Desktop>): void {
  starting = startingDesktop;
  startingDesktop.then(
    (running) => {
      desktop = running;
    },
    // Whoever waits for it is told.
    () => {},
  );
}

export function setBridgeServer(server: BridgeServer): void {
  bridge = server;
}

export function getDesktopProcess(): DesktopProcess {
  if (!program) throw new Error('Orvo has not started yet');
  return program;
}

export function getBridgeServer(): BridgeServer {
  if (!bridge) throw new Error('Orvo has not started its windows yet');
  return bridge;
}

export function getDesktop(): Desktop {
  if (!desktop) throw new Error('Orvo has not started its windows yet');
  return desktop;
}

export function whenDesktopRuns(): Promise<Desktop> {
  return starting ?? Promise.reject(new Error('Orvo has not started its windows yet'));
}
