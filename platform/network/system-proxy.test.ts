import { expect, test } from 'vitest';
import { readSystemProxy } from './system-proxy.ts';

const gnome = (mode: string) => `
org.gnome.system.proxy ignore-hosts ['localhost', '*.intranet.example']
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
const direct = { http: null, https: null, exceptions: '' };

test.each([
  [
    'the desktop’s settings',
    {},
    gnome('manual'),
    {
      http: 'http://ann:p%40ss@proxy.example:8080/',
      https: 'socks5://socks.example:1080',
      exceptions: 'localhost,*.intranet.example',
    },
  ],
  ['settings that are switched off', {}, gnome('none'), direct],
  [
    'the environment before the desktop',
    { HTTPS_PROXY: 'http://env.example:1', no_proxy: 'a.example' },
    gnome('manual'),
    { http: null, https: 'http://env.example:1', exceptions: 'a.example' },
  ],
  ['a desktop without such settings', {}, null, direct],
])('reads %s', async (_name, environment, settings, proxy) => {
  const readDesktop = async () => settings ?? Promise.reject(new Error('No such schema'));
  expect(await readSystemProxy(environment, readDesktop)).toEqual(proxy);
});
