// biome-ignore-all lint/suspicious/noTemplateCurlyInString: so bundles name what is to be filled in
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { McpBundleValue } from '#shared/mcp/servers.ts';
import { packFilesBundle } from '#tests/services/files-bundle.ts';
import type { McpService } from '../service.ts';
import { createMcpTest, type McpTest } from '../test-mcp.ts';
import { assertSupportedBundle, parseMcpbManifest } from './manifest.ts';
import { expandMcpbArgs, expandMcpbTemplate } from './templates.ts';

/**
 * The first test packs its bundle with this folder and also gives it to the server as the one to
 * list.
 */
const folder = mkdtempSync(path.join(tmpdir(), 'orvo-bundles-'));
const field = (type: string, more: object) => ({
  type,
  title: 'A title',
  description: 'What it is for',
  ...more,
});
/**
 * One field for each case: required without a default, which keeps the server off; a number with
 * limits and a default; and a sensitive default, which has to land among the secrets.
 */
const FIELDS = {
  folders: field('directory', { multiple: true, required: true }),
  depth: field('number', { min: 1, max: 9, default: 2 }),
  token: field('string', { sensitive: true, default: 'first' }),
};

let place: McpTest;
let mcp: McpService;
const files = () => readdirSync(path.join(place.userData, 'mcp-bundles'));

beforeAll(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  place = createMcpTest();
  mcp = place.start();
});
afterAll(async () => {
  await place.remove();
  rmSync(folder, { recursive: true });
});

test('a bundle runs once it has what it needs, and leaves nothing', async () => {
  // Planted before the first installation, because tidying happens once, at that point. Neither
  // name is the id of a known server, so both must go.
  for (const left of ['.staging-killed', 'never-added']) {
    mkdirSync(path.join(place.userData, 'mcp-bundles', left), { recursive: true });
  }
  const mcp_config = {
    command: 'node',
    args: ['${__dirname}/server.mjs', '${user_config.folders}'],
    env: { TOKEN: 'is ${user_config.token}' },
  };
  const changes = { user_config: FIELDS, server: { type: 'node', entry_point: 'server.mjs', mcp_config } };
  const file = await packFilesBundle(folder, changes);
  const { id, enabled } = await mcp.bundles.installFromPath(file);
  // `folders` is required and has no default, so the server comes turned off. Of the folders only
  // the new server's own is left.
  expect([enabled, files()]).toEqual([false, [id]]);
  // This fails while the launch is being put together, before any program is started.
  await expect(mcp.connect(id)).rejects.toThrow('"My files" needs configuration before connecting: folders');
  // Each input breaks one rule. The last one has a valid `folders` before the unknown key, and is
  // still refused as a whole.
  for (const [input, reason] of [
    [{ depth: '5' }, '"depth" must be a number'],
    [{ depth: 10 }, '"depth" must be at most 9'],
    [{ folders: '/tmp' }, '"folders" must be a list of strings'],
    [{ folders: [folder], colour: 'red' }, 'Unknown MCP bundle setting "colour"'],
  ] as const) {
    await expect(mcp.bundles.configure(id, input as never)).rejects.toThrow(reason);
  }
  // `null` removes the secret that came from the default `first`. `depth` is not mentioned and
  // keeps its default of 2.
  await mcp.bundles.configure(id, { folders: [folder], token: null });
  expect(await mcp.bundles.getBundleConfig(id)).toMatchObject({
    displayName: 'My files',
    values: { folders: [folder], depth: 2 },
    configuredSecrets: [],
    missingRequired: [],
  });
  await mcp.bundles.configure(id, { token: 'second' });
  // What is listed must not carry the value of a secret.
  expect(JSON.stringify(mcp.listServers())).not.toContain('second');
  mcp.setEnabled(id, true);
  expect(await mcp.connect(id)).toMatchObject({ name: 'My files', status: 'connected' });
  writeFileSync(path.join(folder, 'fern.txt'), '');
  // Shows that the setting reached the server as an argument: it can list the folder, with a file
  // written after the connection was made.
  expect(await mcp.withToolClient(id, (_tools, call) => call('list_directory', { path: folder }))).toContain(
    'fern.txt',
  );
  mcp.removeServer(id);
  // `removeServer` is not awaited and the files may go later, so this asks until they are gone.
  await vi.waitFor(() => expect(files()).toEqual([]));
  expect(mcp.registry.store.secretIds('mcp:')).toEqual([]);
  // The same path now holds something that is no zip. The failed installation must leave neither a
  // folder nor a server.
  writeFileSync(file, 'no archive');
  await expect(mcp.bundles.installFromPath(file)).rejects.toThrow('Invalid zip');
  expect([files(), mcp.listServers()]).toEqual([[], []]);
});

test('only what Orvo can run is installed, whatever else its manifest says', () => {
  // The least that the schema takes. `dxt_version` is not part of the schema and is simply
  // dropped.
  const manifest = (server: object, more: object = {}) =>
    parseMcpbManifest(JSON.stringify({ dxt_version: '0.1', name: 'a', version: '1', server, ...more }));
  const node = (mcp_config: object) => ({ type: 'node', mcp_config });
  // The checks run in the order kind, platform, command, arguments. Each manifest passes those
  // before the one it is meant to fail.
  const cases: [ReturnType<typeof manifest>, string][] = [
    [
      manifest({ type: 'binary', mcp_config: { command: 'a' } }),
      'Only Node.js MCP bundles are supported (this bundle is "binary")',
    ],
    [
      manifest(node({ command: 'node', args: ['a'] }), { compatibility: { platforms: ['darwin'] } }),
      'does not support linux',
    ],
    [manifest(node({ command: 'npx', args: ['a'] })), 'must declare "node" as their command'],
    [manifest(node({ command: 'node' })), 'missing the server entry script'],
  ];
  for (const [one, reason] of cases) expect(() => assertSupportedBundle(one, 'linux')).toThrow(reason);
  // The command for Linux replaces `a.exe` before the check, so the usual command doesn't matter
  // there.
  const overridden = node({
    command: 'a.exe',
    platform_overrides: { linux: { command: 'node', args: ['b'] } },
  });
  expect(() => assertSupportedBundle(manifest(overridden), 'linux')).not.toThrow();
  expect(() => manifest({ type: 'node' })).toThrow('manifest.json is invalid: ');
  expect(() => parseMcpbManifest('{')).toThrow('is not valid JSON');
});

test('settings are filled in, and may name others and themselves', () => {
  const userConfig: Record<string, McpBundleValue> = {
    dirs: ['a', '${HOME}/b'],
    self: '${user_config.self}',
    one: '${user_config.other}!',
    other: '${user_config.one}?',
    count: 0,
  };
  const folders = { home: '/home/ann', desktop: '/d', documents: '/docs', downloads: '/down' };
  const context = { bundleDir: '/bundle', userConfig, folders };
  // For `one`, the inner `other` finds `one` already being filled in and takes its raw text
  // `${user_config.other}!`. Then `other` adds `?` and `one` adds `!`, which gives
  // `${user_config.other}!?!`. A setting without a value becomes empty, while an unknown name
  // stays as written.
  for (const [text, expected] of [
    ['${__dirname}${/}x', '/bundle/x'],
    ['--dirs=${user_config.dirs}', '--dirs=a,/home/ann/b'],
    ['${user_config.self}', '${user_config.self}'],
    ['${user_config.one}', '${user_config.other}!?!'],
    ['${user_config.count}${user_config.none}${unknown}', '0${unknown}'],
  ] as const) {
    expect(expandMcpbTemplate(text, context)).toBe(expected);
  }
  // Alone in its argument, the list becomes separate arguments; inside `--dirs=` above it was
  // joined with commas.
  expect(expandMcpbArgs(['${user_config.dirs}', '${DOWNLOADS}'], context)).toEqual([
    'a',
    '/home/ann/b',
    '/down',
  ]);
  // Each setting names the next one twice, so `s0` in full would be 2 to the power of 40 letters.
  // The inner settings are finished first, and `s23`, with 131,072 letters, is the first to pass
  // the limit of 100,000.
  const doubling = Object.fromEntries(
    Array.from({ length: 40 }, (_, at) => [`s${at}`, `\${user_config.s${at + 1}}`.repeat(2)]),
  );
  const endless = { ...context, userConfig: { ...doubling, s40: 'x' } };
  expect(() => expandMcpbTemplate('${user_config.s0}', endless)).toThrow('too long');
});
