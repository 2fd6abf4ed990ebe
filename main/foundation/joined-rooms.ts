import type { DesktopProcess } from '#platform/desktop/desktop.ts';
import { FIRST_CLICKS_MS } from './constants.ts';
import type { ShutdownStep } from './process/shutdown.ts';
import type { Core, Room, Service } from './room.ts';
import { settingsStorage } from './settings/store.ts';

/** What the program does with the records of its rooms, at the start and when an account is left. */

/** Comes before any setting is read. */
export function registerStorageNamespaces(program: DesktopProcess, rooms: readonly Room[]): void {
  for (const { settings = [] } of rooms) {
    for (const namespace of settings) settingsStorage.registerNamespace(namespace);
  }
  for (const room of rooms) room.repairSettings?.(program);
  console.log('[Storage] All namespaces registered');
}

/** From now on windows can ask for everything. */
export async function openRooms(rooms: readonly Room[], core: Core): Promise<void> {
  for (const room of rooms) {
    room.open?.(core);
    const cleanUps = Object.entries(room.cleanUps ?? {}) as [ShutdownStep, () => unknown][];
    for (const [step, cleanUp] of cleanUps) core.shutdown.add(step, cleanUp);
  }
  for (const room of rooms) room.operations?.(core);
  await startServices(rooms, 'beforeWindow', core);
}

/** The first window stands. Nobody waits for what starts from now on. */
export function startBesideWindow(rooms: readonly Room[], core: Core): void {
  void startServices(rooms, 'withWindow', core);
  setTimeout(() => void startServices(rooms, 'whenIdle', core), FIRST_CLICKS_MS).unref();
}

/** Side by side: none waits for another one that hangs. */
async function startServices(rooms: readonly Room[], moment: Service['moment'], core: Core): Promise<void> {
  const services = rooms.flatMap((room) => room.services ?? []).filter((one) => one.moment === moment);
  await Promise.all(
    services.map(async ({ name, start }) => {
      try {
        await start(core);
      } catch (error) {
        console.error(`[Startup] ${name} could not be started:`, error);
      }
    }),
  );
}

/** Runs inside the notes of an account. */
export async function finishLeftWork(rooms: readonly Room[], core: Core): Promise<void> {
  for (const finish of rooms.flatMap((room) => room.finishLeftWork ?? [])) {
    try {
      await finish(core);
    } catch (error) {
      console.error('[Startup] Something that was left half done stays so:', error);
    }
  }
}

/** Nothing of the account runs any more. */
export async function endLongWork(rooms: readonly Room[], accountId: string): Promise<void> {
  await Promise.all(rooms.map(async (room) => room.endLongWork?.(accountId)));
}

/** What rooms keep of the account beside its notes. A room that fails is asked again the next time, with all others. */
export async function removeAccountData(rooms: readonly Room[], accountId: string): Promise<void> {
  await Promise.all(rooms.map(async (room) => room.removeAccountData?.(accountId)));
}
