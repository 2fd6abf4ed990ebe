import { readFile } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import path from 'node:path';

const CONTENT_TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.mjs': 'text/javascript; charset=utf-8',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
  '.webp': 'image/webp',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
};

/** What Orvo's own pages may load; texts of notes and of AI models end up in them. */
const contentPolicy = (framedSites: readonly string[]) =>
  [
    "default-src 'self'",
    "script-src 'self' 'wasm-unsafe-eval'",
    // Equations and the editor place things by style attributes.
    "style-src 'self' 'unsafe-inline'",
    "img-src 'self' data: blob: https:",
    "media-src 'self' data: blob:",
    "font-src 'self' data:",
    "worker-src 'self' blob:",
    ["frame-src 'self'", ...framedSites].join(' '),
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'none'",
    "frame-ancestors 'none'",
  ].join('; ');

/** The small windows have a page of their own; any other address is a place in the main one. */
const pageOf = (pathname: string) => (pathname === '/floating' ? 'floating.html' : 'index.html');

/** Sends a file of the built interface; an address without a file name is one of its pages. */
export async function sendInterfaceFile(
  folder: string,
  pathname: string,
  response: ServerResponse,
  framedSites: readonly string[] = [],
): Promise<void> {
  const isPage = path.extname(pathname) === '';
  await sendFile(folder, isPage ? pageOf(pathname) : pathname, response, {
    // Names of assets carry a hash of their content.
    'Cache-Control': pathname.startsWith('/assets/') ? UNCHANGING : 'no-store',
    ...(isPage && { 'Content-Security-Policy': contentPolicy(framedSites) }),
  });
}

/** For files that never change under their address. */
export const UNCHANGING = 'private, max-age=31536000, immutable';

/** Sends a file that lies in the folder; anything else isn't there. */
export async function sendFile(
  folder: string,
  relativePath: string,
  response: ServerResponse,
  headers: Record<string, string>,
): Promise<void> {
  const file = path.join(folder, path.normalize(relativePath));
  if (!file.startsWith(folder + path.sep)) return refuse(response, 404);
  let bytes: Buffer;
  try {
    bytes = await readFile(file);
  } catch {
    return refuse(response, 404);
  }
  response.writeHead(200, {
    'Content-Type': CONTENT_TYPES[path.extname(file)] ?? 'application/octet-stream',
    'Content-Length': bytes.length,
    'X-Content-Type-Options': 'nosniff',
    'Referrer-Policy': 'no-referrer',
    ...headers,
  });
  response.end(bytes);
}

export function refuse(response: ServerResponse, status: number): void {
  response.writeHead(status, { 'Content-Length': 0 }).end();
}
