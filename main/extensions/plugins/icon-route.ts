/*
 * Answers requests for plugin icons. The path after the prefix is split into a plugin id and a
 * file path, the id is looked up in the registry, and the file is read from that plugin's bundle
 * folder. Whatever can't be served gets a 404.
 */
import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { refuse } from '#bridge/server/files.ts';
import type { BridgeServer } from '#bridge/server/server.ts';
import { PLUGIN_ICON_PATH } from '#shared/plugins/icon.ts';
import { isInside } from './packages/prepared-bundle.ts';
import { getPlugins } from './plugins.ts';
import { contentTypeOf } from './window/sites.ts';

/** Serves the pictures of installed plugins to Orvo's own windows, and nothing else of them: a page would speak for Orvo. */
export function servePluginIcons(server: Pick<BridgeServer, 'serveFiles'>): void {
  server.serveFiles(PLUGIN_ICON_PATH, async (_request, response, url) => {
    // Parts are decoded after the split, so a decoded part may itself hold slashes or dots. That
    // is why the resolved path is checked below, not the parts.
    const [id = '', ...parts] = url.pathname
      .slice(PLUGIN_ICON_PATH.length)
      .split('/')
      .map(decodeURIComponent);
    const { registry } = await getPlugins();
    const bundle = await registry.bundle(id);
    const file = bundle && path.resolve(bundle.folder, ...parts);
    const type = contentTypeOf(file ?? '');
    // Needs both: a file within the bundle folder and an image type.
    if (!file || !isInside(bundle.folder, file) || !type.startsWith('image/')) return refuse(response, 404);
    const bytes = await readFile(file).catch(() => null);
    if (!bytes) return refuse(response, 404);
    // An SVG can hold scripts and is a document when opened by itself. The policy lets it use
    // inline styles but run no scripts, and nosniff keeps the browser to the stated type.
    response.writeHead(200, {
      'Content-Type': type,
      'Content-Length': bytes.length,
      'Cache-Control': 'no-store',
      'Content-Security-Policy': "default-src 'none'; style-src 'unsafe-inline'; sandbox",
      'X-Content-Type-Options': 'nosniff',
    });
    response.end(bytes);
  });
}
