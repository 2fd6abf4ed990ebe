import { readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { stripTypeScriptTypes } from 'node:module';
import path from 'node:path';
import type { Site } from '#bridge/server/server.ts';
import { isInside } from '../packages/prepared-bundle.ts';
import type { PluginBundle } from '../packages/registry.ts';

/**
 * Each plugin has two hosts: one with its own files, and one for the page around it, which holds it in a frame. Below the
 * other, since the browser draws both in one process then; what they may do with each other is the same.
 */
export const pluginHost = (site: string): string => `plugin-${site}.localhost`;
export const frameHost = (site: string): string => `frame.${pluginHost(site)}`;

const CONTENT_TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.gif': 'image/gif',
  '.htm': 'text/html; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpeg': 'image/jpeg',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.mjs': 'text/javascript; charset=utf-8',
  '.mp3': 'audio/mpeg',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ttf': 'font/ttf',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.wav': 'audio/wav',
  '.webp': 'image/webp',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
};
const PAGE = 'text/html; charset=utf-8';
const PLAIN_TEXT = 'text/plain; charset=utf-8';

export const contentTypeOf = (file: string): string =>
  CONTENT_TYPES[path.extname(file).toLowerCase()] ?? 'application/octet-stream';

/** Its own files and its one socket. The browser's profile of the plugin keeps to the same, whatever a page does. */
const pluginPolicy = (site: string) =>
  [
    "default-src 'self' data: blob: 'unsafe-inline' 'unsafe-eval'",
    `connect-src 'self' data: blob: ws://${pluginHost(site)}`,
    "object-src 'none'",
    "form-action 'self'",
    `frame-ancestors 'self' http://${frameHost(site)}`,
  ].join('; ');

const SCRIPT_PATH = '/.orvo/orvo.js';
const scripts = new Map<string, string>();

/** A script of `../page/`. */
function pageScript(name: string): string {
  const known = scripts.get(name);
  if (known !== undefined) return known;
  const script = stripTypeScriptTypes(readFileSync(new URL(`../page/${name}.ts`, import.meta.url), 'utf8'));
  scripts.set(name, script);
  return script;
}

const COMMON_HEADERS = {
  'Cache-Control': 'no-store',
  'Referrer-Policy': 'no-referrer',
  'X-Content-Type-Options': 'nosniff',
  // Even looking a name up would tell it to somebody.
  'X-DNS-Prefetch-Control': 'off',
};

function send(
  response: ServerResponse,
  status: number,
  body: string | Uint8Array,
  headers: Record<string, string> = {},
): void {
  const length = Buffer.byteLength(body);
  response.writeHead(status, { ...COMMON_HEADERS, 'Content-Length': length, ...headers }).end(body);
}

export function createPluginSite(
  site: string,
  findBundle: () => Promise<PluginBundle | null>,
  admit: Site['admit'],
): Site {
  const policy = { 'Content-Security-Policy': pluginPolicy(site) };
  // Refusals, too: in a frame each of them is a page of the plugin's, and its scripts could work from there.
  const reply = (response: ServerResponse, status: number, body: string | Uint8Array, type = PLAIN_TEXT) =>
    send(response, status, body, { 'Content-Type': type, ...policy });
  return {
    admit,
    async answer(_request, response, url) {
      if (url.pathname === SCRIPT_PATH) {
        return reply(response, 200, pageScript('orvo'), 'text/javascript; charset=utf-8');
      }
      const bundle = await findBundle();
      if (!bundle) return reply(response, 404, 'Plugin not found');
      const { folder, manifest } = bundle;
      const entry = path.resolve(folder, manifest.entry);
      const file = url.pathname === '/' ? entry : fileOf(folder, url.pathname);
      if (!file || !isInside(folder, file)) return reply(response, 403, 'Forbidden');
      const bytes = await readFile(file).catch(() => null);
      // A place within the plugin's page.
      const page = bytes ?? (await readFile(entry).catch(() => null));
      if (!page) return reply(response, 404, 'Not Found');
      const type = bytes ? contentTypeOf(file) : PAGE;
      reply(response, 200, type === PAGE ? withOrvo(page.toString()) : page, type);
    },
  };
}

/** Null for an address that is none. */
function fileOf(folder: string, pathname: string): string | null {
  try {
    return path.resolve(folder, decodeURIComponent(pathname).replace(/^[\\/]+/, ''));
  } catch {
    return null;
  }
}

/** Before all scripts of the page, but behind its first line: without that the browser takes it for a very old one. */
function withOrvo(page: string): string {
  const start = endOfDoctype(page);
  return `${page.slice(0, start)}<script src="${SCRIPT_PATH}"></script>${page.slice(start)}`;
}

/** 0 for a page without one. Comments may stand before it: a single expression for them all could take for ever. */
function endOfDoctype(page: string): number {
  const next = /\s*(?:(<!--)|<!doctype[^>]*>)/iy;
  for (let found = next.exec(page); found; found = next.exec(page)) {
    if (!found[1]) return next.lastIndex;
    const end = page.indexOf('-->', next.lastIndex);
    if (end < 0) return 0;
    next.lastIndex = end + '-->'.length;
  }
  return 0;
}

export function createFrameSite(site: string): Site {
  const policy = [
    "default-src 'none'",
    "script-src 'self'",
    "style-src 'unsafe-inline'",
    `frame-src http://${pluginHost(site)}`,
    "frame-ancestors 'none'",
  ].join('; ');
  const page = `<!doctype html><meta charset="utf-8">
<style>html, body, iframe { margin: 0; border: 0; width: 100%; height: 100%; display: block; overflow: hidden }</style>
<body><script src="/frame.js"></script>`;
  return {
    admit: () => null,
    answer(_request, response, url) {
      if (url.pathname === '/frame.js') {
        send(response, 200, pageScript('frame'), { 'Content-Type': 'text/javascript; charset=utf-8' });
      } else if (url.pathname === '/') {
        send(response, 200, page, { 'Content-Type': PAGE, 'Content-Security-Policy': policy });
      } else send(response, 404, 'Not Found');
    },
  };
}
