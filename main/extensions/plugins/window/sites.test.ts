/*
 * Asks a plugin's site for answers without a server: a stub response catches what `writeHead` and
 * `end` are given. One test compares status and policy for a page, the added script and a refusal;
 * the other compares whole pages, to see where the script tag lands.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { PluginManifest } from '#shared/plugins/manifest.ts';
import { createPluginSite } from './sites.ts';

test('no answer is a page from which a plugin may do more than from its own', async () => {
  const folder = path.resolve('tests/fixtures/plugins/hostile');
  const manifest = { entry: 'index.html' } as PluginManifest;
  const site = createPluginSite(
    'a',
    async () => ({ site: 'a', folder, manifest }),
    () => null,
  );
  const answer = async (address: string) => {
    let answered: unknown[] = [];
    const response = {
      writeHead(status: number, headers: Record<string, string>) {
        answered = [status, headers['Content-Security-Policy']];
        return { end() {} };
      },
    };
    const url = new URL(address, 'http://plugin-a.localhost');
    await site.answer({} as IncomingMessage, response as unknown as ServerResponse, url);
    return answered;
  };
  // The closing semicolon matters: it shows that the list of permitted connections ends with the
  // plugin's own socket.
  const policy = expect.stringContaining("connect-src 'self' data: blob: ws://plugin-a.localhost;");
  expect(await answer('/')).toEqual([200, policy]);
  expect(await answer('/.orvo/orvo.js')).toEqual([200, policy]);
  // The URL parser leaves `..%2F` alone, as it is no `..` segment until decoded. The site then
  // decodes it to `../complete/manifest.json`, which resolves beside `hostile`, and the refusal
  // must carry the policy too.
  expect(await answer('/..%2Fcomplete%2Fmanifest.json')).toEqual([403, policy]);
});

test('the way to Orvo is put behind the first line, whatever comments stand there', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'orvo-site-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const manifest = { entry: 'index.html' } as PluginManifest;
  const find = async () => ({ site: 'a', folder, manifest });
  const site = createPluginSite('a', find, () => null);
  const script = '<script src="/.orvo/orvo.js"></script>';
  const comments = '<!-- a -->\n'.repeat(5000);
  // The script is expected exactly between the two parts. An empty first part means that no
  // doctype counts: in the last pair it stands inside a comment that never ends, so the search
  // gives 0.
  for (const [start, rest] of [
    ['', '<p>No first line</p>'],
    ['<!doctype html>', '<p>Hello</p>'],
    [`\n${comments}<!DOCTYPE html>`, '<!-- later --><!doctype html>'],
    ['', `${comments}<p>No first line</p>`],
    ['', `${comments}<!-- never closed <!doctype html>`],
  ] as const) {
    writeFileSync(path.join(folder, 'index.html'), start + rest);
    let page = '';
    const response = { writeHead: () => ({ end: (body: string) => (page = body) }) };
    const url = new URL('http://plugin-a.localhost/');
    await site.answer({} as IncomingMessage, response as unknown as ServerResponse, url);
    expect(page).toBe(start + script + rest);
  }
});
