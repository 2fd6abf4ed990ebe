import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { startDesktopWithPages } from '#tests/desktop-with-pages.ts';

/** Browsers have their questions seconds after they have started, and repeat those that found nobody. */
const WATCHED_MS = 20_000;

test('the browser itself looks for nobody outside and asks nobody', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'orvo-network-'));
  const networkLog = path.join(folder, 'log.json');
  // Should it ask, the question ends here.
  const before = { ...process.env };
  Object.assign(process.env, { http_proxy: 'http://127.0.0.1:9', https_proxy: 'http://127.0.0.1:9' });
  try {
    const running = await startDesktopWithPages({ '/': '<h1>A page</h1>' }, { networkLog });
    try {
      const page = await running.open();
      await page.run("fetch('http://asked-by-the-page.example/').catch(() => {})");
      await sleep(WATCHED_MS);
    } finally {
      await running.stop();
    }
    // Addresses of requests and connections, and names that were looked up.
    const entries = readFileSync(networkLog, 'utf8').matchAll(/"(?:url|host|group_id)":"([^"]+)"/g);
    const hosts = [...entries].map(([, asked = '']) => /^(?:[^<]*\/\/)?([^/: ]+)/.exec(asked)?.[1] ?? asked);
    const outside = new Set(
      hosts.filter((host) => !/^(127\.0\.0\.1|(.*\.)?localhost|data|about)$/.test(host)),
    );
    expect([...outside]).toEqual(['asked-by-the-page.example']);
  } finally {
    process.env = before;
    rmSync(folder, { recursive: true, force: true });
  }
});
