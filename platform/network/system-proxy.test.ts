import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, test } from 'vitest';
import { readSystemProxy } from './system-proxy.ts';

const gnome = (mode: string, script = '') => `
org.gnome.system.proxy autoconfig-url '${script}'
org.gnome.system.proxy ignore-hosts ['localhost', '10.0.0.0/8', '*.intranet.example']
org.gnome.system.proxy mode '${mode}'
org.gnome.system.proxy.http authentication-password 'p@ss'
org.gnome.system.proxy.http authentication-user 'ann'
org.gnome.system.proxy.http host 'proxy.example'
org.gnome.system.proxy.http port 8080
org.gnome.system.proxy.http use-authentication true
org.gnome.system.proxy.https host ''
org.gnome.system.proxy.https port 0
org.gnome.system.proxy.socks host 'socks.example'
org.gnome.system.proxy.socks port 1080
`;
const manual = gnome('manual');
const environment = {
  HTTPS_PROXY: 'env.example:1',
  no_proxy: 'a.example, b.example:8443, 192.168.1.0/255.255.255.0, 10.0.0.0/99',
};

test.each([
  ['the desktop’s settings', {}, manual, 'http://x.example', 'http://ann:p%40ss@proxy.example:8080/'],
  ['the desktop’s settings', {}, manual, 'https://x.example', 'socks5://socks.example:1080'],
  ['an excepted host', {}, manual, 'https://www.intranet.example', null],
  ['an excepted network', {}, manual, 'http://10.1.2.3', null],
  ['settings that are switched off', {}, gnome('none'), 'http://x.example', null],
  ['a desktop without such settings', {}, null, 'http://x.example', null],
  ['the environment, which goes first', environment, manual, 'https://x.example', 'http://env.example:1'],
  ['the environment, which goes first', environment, manual, 'http://x.example', null],
  ['an excepted host', environment, manual, 'https://www.a.example', null],
  ['an excepted network with a mask', environment, manual, 'https://192.168.1.7', null],
  ['an excepted port', environment, manual, 'https://b.example:8443', null],
  ['another port', environment, manual, 'https://b.example', 'http://env.example:1'],
])('follows %s', async (_name, variables, settings, address, proxy) => {
  const readDesktop = async () => settings ?? Promise.reject(new Error('No such schema'));
  const findProxy = await readSystemProxy(variables, readDesktop);
  expect(await findProxy(new URL(address))).toBe(proxy);
});

test('asks the script of the network, which can’t do anything else', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'orvo-proxy-'));
  const script = path.join(folder, 'proxy.pac');
  writeFileSync(
    script,
    `function FindProxyForURL(url, host) {
      if (typeof process !== 'undefined' || typeof require !== 'undefined') return 'PROXY escaped:1';
      if (dnsDomainIs(host, '.intranet.example')) return 'DIRECT';
      if (host === 'endless.example') for (;;);
      return 'SOCKS5 socks.example:1080; PROXY other.example:1';
    }`,
  );
  const findProxy = await readSystemProxy({}, async () => gnome('auto', pathToFileURL(script).href));
  expect(await findProxy(new URL('https://www.intranet.example'))).toBeNull();
  expect(await findProxy(new URL('https://x.example'))).toBe('socks5://socks.example:1080');
  await expect(findProxy(new URL('https://endless.example'))).rejects.toThrow();
  rmSync(folder, { recursive: true });
});
