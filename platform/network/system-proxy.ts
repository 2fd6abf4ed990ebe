import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

/** The way out of this network, as the user set it up for every program. */
export interface SystemProxy {
  /** An address such as "http://proxy.example:8080"; null for a direct connection. */
  http: string | null;
  https: string | null;
  /** Hosts that are reached directly, separated by commas. */
  exceptions: string;
}

const DIRECT: SystemProxy = { http: null, https: null, exceptions: '' };

/** The environment goes before the desktop's settings, as in browsers. */
export async function readSystemProxy(
  environment: NodeJS.ProcessEnv = process.env,
  readDesktopSettings = readGnomeSettings,
): Promise<SystemProxy> {
  const named = (name: string) => environment[name] || environment[name.toUpperCase()] || null;
  const all = named('all_proxy');
  const http = named('http_proxy') ?? all;
  const https = named('https_proxy') ?? all;
  if (http || https) return { http, https, exceptions: named('no_proxy') ?? '' };
  try {
    return proxyFromGnomeSettings(await readDesktopSettings());
  } catch {
    // Other desktops have no such settings.
    return DIRECT;
  }
}

async function readGnomeSettings(): Promise<string> {
  const { stdout } = await promisify(execFile)('gsettings', ['list-recursively', 'org.gnome.system.proxy'], {
    timeout: 2000,
  });
  return stdout;
}

/** One setting a line: the schema, the key, and the value as it is written in source code. */
export function proxyFromGnomeSettings(text: string): SystemProxy {
  const settings = new Map<string, string>();
  for (const line of text.split('\n')) {
    const [, schema = '', key = '', value = ''] = /^org\.gnome\.system\.(\S+) (\S+) (.*)$/.exec(line) ?? [];
    settings.set(`${schema} ${key}`, value.replace(/^'(.*)'$/, '$1'));
  }
  const mode = settings.get('proxy mode');
  if (mode === 'auto') console.warn('[Network] Proxy scripts are not supported; connecting directly');
  if (mode !== 'manual') return DIRECT;

  const address = (kind: 'http' | 'https' | 'socks'): string | null => {
    const host = settings.get(`proxy.${kind} host`);
    const port = settings.get(`proxy.${kind} port`);
    if (!host || !port || port === '0') return null;
    const proxy = new URL(`${kind === 'socks' ? 'socks5' : 'http'}://${host}:${port}`);
    if (kind === 'http' && settings.get('proxy.http use-authentication') === 'true') {
      proxy.username = settings.get('proxy.http authentication-user') ?? '';
      proxy.password = settings.get('proxy.http authentication-password') ?? '';
    }
    return proxy.href;
  };
  const socks = address('socks');
  return {
    http: address('http') ?? socks,
    https: address('https') ?? socks,
    exceptions: [...(settings.get('proxy ignore-hosts') ?? '').matchAll(/'([^']*)'/g)]
      .map(([, host]) => host)
      .join(','),
  };
}
