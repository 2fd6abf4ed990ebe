import { readFileSync } from 'node:fs';
import path from 'node:path';
import { openDoor, PAGE_ORIGIN } from '#bridge/server/door.ts';
import { createIpcHandler } from '#bridge/server/registry.ts';
import { startBridgeServer } from '#bridge/server/server.ts';
import { startDesktop } from '#platform/desktop/linux/adapter.ts';
import type { Benchmark } from './benchmark.ts';

/** There and back between a real window and a core that does nothing but answer. */
export const measure: Benchmark = async ({ session, print }) => {
  const builds = path.resolve(import.meta.dirname, '../../dist/interface');
  const interfaceFolder = path.join(builds, readFileSync(path.join(builds, 'current'), 'utf8'));
  const door = await openDoor();
  const bridge = await startBridgeServer({ interfaceFolder, door });
  createIpcHandler('storage:get', (_caller, _namespace, key) => key);

  const desktop = await startDesktop({
    browserData: path.join(session.folder, 'bridge-benchmark'),
    loopbackPort: door.port,
    cookie: door.cookie,
    languages: ['en'],
    resources: path.resolve(import.meta.dirname, '../../resources'),
  });
  const { token } = bridge.admit();
  const window = await desktop.windows.create({
    url: `${PAGE_ORIGIN}/`,
    bounds: { width: 800, height: 600 },
    globals: { __orvoPage: token },
  });
  await new Promise<void>((resolve) => window.on('loaded', resolve));

  const roundTrip = (bytes: number, times: number) =>
    window.run<number>(
      `(async () => {
        const sent = new Uint8Array(${bytes}).fill(1);
        const trips = [];
        for (let index = 0; index < ${times}; index++) {
          const start = performance.now();
          const received = await api.storage.get('echo', sent);
          trips.push(performance.now() - start);
          if (received.length !== sent.length) throw new Error('Bytes were lost');
        }
        return trips.sort((a, b) => a - b)[Math.floor(trips.length / 2)];
      })()`,
      { timeoutMs: 60_000 },
    );
  await roundTrip(100, 50);
  print('Bridge round trip with 100 bytes', await roundTrip(100, 200), 'ms');
  print('Bridge round trip with 10 MB', await roundTrip(10_000_000, 15), 'ms');
  await desktop.close();
  bridge.close();
};
