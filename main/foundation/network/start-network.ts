import type { System } from '#platform/desktop/desktop.ts';

/** Both sides still hold a connection after a nap as short as this. */
const SHORT_SLEEP_MS = 60_000;

/**
 * An answer that was under way when the laptop was closed fails when it is opened again, and can be asked for anew: it was
 * waited for another quarter of an hour.
 */
export async function startNetwork(system: Pick<System, 'onSuspend' | 'onResume'>): Promise<void> {
  let asleepSince = 0;
  let leaveConnections = () => {};
  system.onSuspend(() => {
    asleepSince = Date.now();
  });
  // Before those who connect anew then, which start later.
  system.onResume(() => {
    if (Date.now() - asleepSince >= SHORT_SLEEP_MS) leaveConnections();
  });
  const network = await import('#platform/network/system-network.ts');
  leaveConnections = network.leaveConnections;
  await network.joinSystemNetwork();
}
