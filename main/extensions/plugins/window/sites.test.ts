import type { IncomingMessage, ServerResponse } from 'node:http';
import path from 'node:path';
import { expect, test } from 'vitest';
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
  const policy = expect.stringContaining("connect-src 'self' data: blob: ws://plugin-a.localhost;");
  expect(await answer('/')).toEqual([200, policy]);
  expect(await answer('/.orvo/orvo.js')).toEqual([200, policy]);
  expect(await answer('/..%2Fcomplete%2Fmanifest.json')).toEqual([403, policy]);
});
