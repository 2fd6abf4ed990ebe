import { createRequire } from 'node:module';
import type { Dispatcher, EnvHttpProxyAgent } from 'undici';
import { trustSystemCertificates } from './system-certificates.ts';
import { readSystemProxy } from './system-proxy.ts';

type ProxyAgent = typeof EnvHttpProxyAgent;
type Global = { setGlobalDispatcher(dispatcher: Dispatcher): void };

/** What runs on this machine is never behind a proxy. */
const OWN_MACHINE = 'localhost,127.0.0.1,[::1]';

let prepared: Promise<void> | null = null;

/**
 * From then on `fetch` and `WebSocket` of this thread use the system's proxy and certificates. Each thread and
 * helper process that connects anywhere calls it itself; it does its work once, and needs no window.
 */
export function joinSystemNetwork(): Promise<void> {
  prepared ??= prepare();
  return prepared;
}

async function prepare(environment = process.env): Promise<void> {
  const [proxy] = await Promise.all([
    readSystemProxy(environment),
    trustSystemCertificates(environment).catch((error) => {
      console.warn('[Network] The certificates of the system could not be read:', error);
    }),
  ]);
  // Only these two modules: the package's entry would load a second `fetch` and all that belongs to it.
  const load = createRequire(import.meta.url);
  const Agent: ProxyAgent = load('undici/lib/dispatcher/env-http-proxy-agent.js');
  const { setGlobalDispatcher }: Global = load('undici/lib/global.js');
  // How long to wait is each caller's business: some answers take longer than the five minutes that are usual here.
  const patience = { headersTimeout: 0, bodyTimeout: 0 };
  const noProxy = [OWN_MACHINE, proxy.exceptions].filter(Boolean).join(',');
  try {
    setGlobalDispatcher(
      new Agent({
        ...patience,
        // An empty text keeps the agent from looking into the environment by itself.
        httpProxy: proxy.http ?? '',
        httpsProxy: proxy.https ?? '',
        noProxy,
        proxyTunnel: false,
      }),
    );
  } catch (error) {
    console.warn('[Network] The proxy of the system is not usable; connecting directly:', error);
    setGlobalDispatcher(new Agent({ ...patience, httpProxy: '', httpsProxy: '' }));
  }
}
