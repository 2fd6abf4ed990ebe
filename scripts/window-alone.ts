/*
 * Bundles the page's end of the bridge into a folder of the session, serves that folder and opens
 * a desktop window on it. The door comes first, because its port and cookie go to the desktop and
 * the bridge is started with it. The bridge comes before the window, which needs a token that the
 * bridge has admitted.
 */
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { rolldown } from 'rolldown';
import { openDoor, PAGE_ORIGIN } from '#bridge/server/door.ts';
import { type BridgeServer, startBridgeServer } from '#bridge/server/server.ts';
import type { DesktopWindow } from '#platform/desktop/desktop.ts';
import { startDesktop } from '#platform/desktop/linux/adapter.ts';
import type { DesktopSession } from '../tests/desktop-session.ts';
import { root } from './builds.ts';

/** A real window whose page has nothing but its end of the bridge, and behind it only what `serve` adds. */
export async function openWindowAlone(
  session: DesktopSession,
  serve: (bridge: BridgeServer) => void,
): Promise<{ window: DesktopWindow; close: () => Promise<void> }> {
  const door = await openDoor();
  // The port in the name keeps the folders of windows open at the same time in one session apart.
  const folder = path.join(session.folder, `page-${door.port}`);
  const bundle = await rolldown({ cwd: root, input: { page: 'bridge/client/window.ts' } });
  await bundle.write({ dir: folder, entryFileNames: '[name].js' });
  writeFileSync(
    path.join(folder, 'index.html'),
    '<!doctype html><script type="module" src="/page.js"></script>',
  );

  const bridge = await startBridgeServer({ interfaceFolder: folder, door });
  // Before the window exists, so the page can't ask for something that `serve` hasn't added yet.
  serve(bridge);
  const desktop = await startDesktop({
    browserData: path.join(session.folder, `browser-${door.port}`),
    loopbackPort: door.port,
    cookie: door.cookie,
    languages: ['en'],
    resources: path.join(root, 'resources'),
  });
  const window = await desktop.windows.create({
    url: `${PAGE_ORIGIN}/`,
    bounds: { width: 800, height: 600 },
    globals: { __orvoPage: bridge.admit().token },
  });
  await new Promise<void>((resolve) => window.on('loaded', resolve));
  return {
    window,
    async close() {
      // The desktop goes first, while the bridge that its page talks to still stands.
      await desktop.close();
      bridge.close();
    },
  };
}
