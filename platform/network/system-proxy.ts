import { execFile } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { BlockList, isIP } from 'node:net';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';

/** The proxy on the way to an address, such as "http://proxy.example:8080"; null when there is none. */
export type FindProxy = (address: URL) => string | null | Promise<string | null>;

interface FixedProxies {
  http: string | null;
  https: string | null;
  /** Hosts that are reached directly. */
  exceptions: readonly string[];
}

/** Some tenths of a second: everything else stands still meanwhile. Waiting for name servers doesn't count. */
const SCRIPT_STEPS = 2000;

/** What the user set up for every program. The environment goes before the desktop's settings, as in browsers. */
export async function readSystemProxy(
  environment: NodeJS.ProcessEnv = process.env,
  readDesktopSettings = readGnomeSettings,
): Promise<FindProxy> {
  const named = (name: string) => environment[name] || environment[name.toUpperCase()] || null;
  const all = proxyAddress(named('all_proxy'));
  const http = proxyAddress(named('http_proxy')) ?? all;
  const https = proxyAddress(named('https_proxy')) ?? all;
  if (http || https) {
    return fixedProxy({ http, https, exceptions: (named('no_proxy') ?? '').split(/[\s,]+/).filter(Boolean) });
  }
  try {
    return await proxyFromGnomeSettings(await readDesktopSettings());
  } catch {
    // Other desktops have no such settings.
    return () => null;
  }
}

/** Many leave out the "http://". */
function proxyAddress(setting: string | null): string | null {
  if (setting === null) return null;
  const address = setting.includes('://') ? setting : `http://${setting}`;
  if (URL.canParse(address)) return address;
  console.warn('[Network] The proxy of the environment has no usable address');
  return null;
}

async function readGnomeSettings(): Promise<string> {
  const { stdout } = await promisify(execFile)('gsettings', ['list-recursively', 'org.gnome.system.proxy'], {
    timeout: 2000,
  });
  return stdout;
}

/** One setting a line: the schema, the key, and the value as it is written in source code. */
async function proxyFromGnomeSettings(text: string): Promise<FindProxy> {
  const settings = new Map<string, string>();
  for (const line of text.split('\n')) {
    const [, schema = '', key = '', value = ''] = /^org\.gnome\.system\.(\S+) (\S+) (.*)$/.exec(line) ?? [];
    settings.set(`${schema} ${key}`, value.replace(/^'(.*)'$/, '$1'));
  }
  const mode = settings.get('proxy mode');
  const script = settings.get('proxy autoconfig-url');
  if (mode === 'auto' && script) return proxyFromScript(await readScript(script));
  if (mode !== 'manual') return () => null;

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
  return fixedProxy({
    http: address('http') ?? socks,
    https: address('https') ?? socks,
    exceptions: [...(settings.get('proxy ignore-hosts') ?? '').matchAll(/'([^']*)'/g)].map(
      ([, host = '']) => host,
    ),
  });
}

function fixedProxy({ http, https, exceptions }: FixedProxies): FindProxy {
  const networks = new BlockList();
  const names: string[] = [];
  for (const exception of exceptions) {
    const [network = '', bits] = exception.split('/');
    const family = isIP(network);
    const length = prefixLength(bits);
    if (family && length <= (family === 6 ? 128 : 32)) {
      networks.addSubnet(network, length, family === 6 ? 'ipv6' : 'ipv4');
    }
    // "*.example.com", ".example.com" and "example.com" all mean the host and whatever is below it.
    else names.push(exception.toLowerCase().replace(/^\*?\./, ''));
  }
  return ({ protocol, hostname, host }) => {
    const bare = hostname.replace(/^\[(.*)\]$/, '$1');
    const family = isIP(bare);
    const isException =
      names.some((name) => name === '*' || name === host || name === bare || bare.endsWith(`.${name}`)) ||
      (family !== 0 && networks.check(bare, family === 6 ? 'ipv6' : 'ipv4'));
    if (isException) return null;
    return /^(https|wss):$/.test(protocol) ? https : http;
  };
}

/** "24" and "255.255.255.0" say the same; what is neither is no length at all. */
function prefixLength(bits = ''): number {
  if (isIP(bits) !== 4) return /^\d+$/.test(bits) ? Number(bits) : Number.NaN;
  const ones = bits.split('.').map((byte) => Number(byte).toString(2).replaceAll('0', ''));
  return ones.join('').length;
}

async function readScript(address: string): Promise<string> {
  if (address.startsWith('file:')) return readFile(fileURLToPath(address), 'utf8');
  const reply = await fetch(address, { signal: AbortSignal.timeout(5000) });
  if (!reply.ok) throw new Error(`The proxy script answered ${reply.status}`);
  return reply.text();
}

/** The network's own script decides for each address; it runs apart from everything of Orvo. */
async function proxyFromScript(script: string): Promise<FindProxy> {
  const [{ createPacResolver }, { QuickJS }] = await Promise.all([
    import('pac-resolver'),
    import('quickjs-wasi'),
  ]);
  let steps = 0;
  const engine = await QuickJS.create({
    interruptHandler: () => ++steps > SCRIPT_STEPS,
    wasm: await readFile(fileURLToPath(import.meta.resolve('quickjs-wasi/quickjs.wasm'))),
  });
  const decide = createPacResolver(engine, script);
  return async (address) => {
    steps = 0;
    const [first = ''] = (await decide(address.href)).split(';');
    const [kind = '', host] = first.trim().split(/\s+/);
    if (!host) return null;
    const scheme = { HTTPS: 'https', SOCKS: 'socks5', SOCKS5: 'socks5' }[kind.toUpperCase()] ?? 'http';
    return `${scheme}://${host}`;
  };
}
