import { readFileSync } from 'node:fs';
import type { Stop } from '#shared/emitter.ts';

/** The kernel tells changes only over a kind of socket that Node.js doesn't have; two small files are read instead. */
const LOOK_AGAIN_MS = 3000;

const ROUTE_REJECTS = 0x200;

/** Online means: there is a way out of this machine and its own networks. */
export function isOnline(): boolean {
  return hasDefaultRoute(read('/proc/net/route'), read('/proc/net/ipv6_route'));
}

export function onOnlineChanged(listener: (online: boolean) => void): Stop {
  let online = isOnline();
  const timer = setInterval(() => {
    const now = isOnline();
    if (now === online) return;
    online = now;
    listener(now);
  }, LOOK_AGAIN_MS);
  timer.unref();
  return () => clearInterval(timer);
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
