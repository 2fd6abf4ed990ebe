import { readFileSync } from 'node:fs';
import type { Stop } from '#shared/emitter.ts';

/** The kernel tells changes only over a kind of socket that Node.js doesn't have; two small files are read instead. */
const LOOK_AGAIN_MS = 3000;

const ROUTE_REJECTS = 0x200;

const listeners = new Set<(online: boolean) => void>();
let timer: NodeJS.Timeout | undefined;

/** Online means: there is a way out of this machine and its own networks. */
export function isOnline(): boolean {
  // Mostly the first, short one tells.
  return hasDefaultRoute(read('/proc/net/route'), '') || hasDefaultRoute('', read('/proc/net/ipv6_route'));
}

/** All who listen share one timer. */
export function onOnlineChanged(listener: (online: boolean) => void): Stop {
  listeners.add(listener);
  timer ??= watch();
  return () => {
    listeners.delete(listener);
    if (listeners.size > 0) return;
    clearInterval(timer);
    timer = undefined;
  };
}

function watch(): NodeJS.Timeout {
  let online = isOnline();
  return setInterval(() => {
    const now = isOnline();
    if (now === online) return;
    online = now;
    for (const listener of [...listeners]) listener(now);
  }, LOOK_AGAIN_MS).unref();
}

/** `ipv4` has the columns interface, destination, gateway, flags …; `ipv6` destination, its prefix length …, flags, interface. */
export function hasDefaultRoute(ipv4: string, ipv6: string): boolean {
  const columns = (table: string) => table.split('\n').map((line) => line.trim().split(/\s+/));
  return (
    columns(ipv4).some(
      ([, destination, , flags, , , , mask]) =>
        destination === '00000000' && mask === '00000000' && !rejects(flags),
    ) ||
    columns(ipv6).some(
      (route) => /^0+$/.test(route[0] ?? '') && route[1] === '00' && route[9] !== 'lo' && !rejects(route[8]),
    )
  );
}

const rejects = (flags: string | undefined) => (Number.parseInt(flags ?? '0', 16) & ROUTE_REJECTS) !== 0;

function read(file: string): string {
  try {
    return readFileSync(file, 'latin1');
  } catch {
    return '';
  }
}
