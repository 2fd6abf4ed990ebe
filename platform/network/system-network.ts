import { createRequire } from 'node:module';
import type { Agent, Dispatcher, ProxyAgent } from 'undici';
import { trustSystemCertificates } from './system-certificates.ts';
import { type FindProxy, readSystemProxy } from './system-proxy.ts';

// Only these modules: the package's entry would load a second `fetch` and all that belongs to it.
const load = createRequire(import.meta.url);
const DirectAgent: typeof Agent = load('undici/lib/dispatcher/agent.js');
const {
  getGlobalDispatcher,
  setGlobalDispatcher,
}: { getGlobalDispatcher(): Dispatcher; setGlobalDispatcher(dispatcher: Dispatcher): void } =
  load('undici/lib/global.js');

/**
 * How long to wait is each caller's business: some answers take longer than the five minutes that are usual here. But
 * who has said nothing for this long is gone, and whoever waits without a limit of his own must hear of it.
 */
const LONGEST_SILENCE_MS = 15 * 60_000;
const PATIENCE = { headersTimeout: LONGEST_SILENCE_MS, bodyTimeout: LONGEST_SILENCE_MS };

/** A laptop leaves an office with a proxy while Orvo runs, and comes home to a network without one. */
const SETTINGS_AGE_MS = 60_000;

let prepared: Promise<void> | null = null;

/** What holds the connections to other machines: one for each proxy, and one for those without (null). */
const routes = new Map<string | null, Dispatcher>();

/**
 * Fails whatever is still waited for from other machines, and connects anew for what comes next. After a long sleep the
 * other side is gone, or this computer is in another network, and no connection would tell: it is only silent.
 */
export function leaveConnections(): void {
  const left = [...routes.values()];
  routes.clear();
  for (const route of left) void route.destroy(new Error('The connection did not outlive the sleep'));
}

/**
 * From then on `fetch` and `WebSocket` of this thread use the system's proxy and certificates. Each thread and
 * helper process that connects anywhere calls it itself; it does its work once, and needs no window.
 */
export function joinSystemNetwork(): Promise<void> {
  prepared ??= prepare();
  return prepared;
}

/** The same network, but a connection on which nothing moves for this long, in either direction, counts as cut. */
export function networkThatEndsSilence(silenceMs: number): Dispatcher {
  const dispatch: Dispatcher['dispatch'] = (options, handler) =>
    getGlobalDispatcher().dispatch(
      { ...options, headersTimeout: silenceMs, bodyTimeout: silenceMs },
      handler,
    );
  return { dispatch } as Dispatcher;
}

async function prepare(): Promise<void> {
  const [findProxy] = await Promise.all([
    readSystemProxy(),
    trustSystemCertificates().catch((error) => {
      console.warn('[Network] The certificates of the system could not be read:', error);
    }),
  ]);
  setGlobalDispatcher(new DirectAgent(PATIENCE).compose(throughProxy(followingSettings(findProxy))));
}

/** Reads the settings anew now and then; requests go by the last ones meanwhile. */
function followingSettings(findProxy: FindProxy): FindProxy {
  let current = findProxy;
  let readAt = Date.now();
  return (address) => {
    if (Date.now() - readAt > SETTINGS_AGE_MS) {
      readAt = Date.now();
      void readSystemProxy().then((next) => {
        current = next;
      });
    }
    return current(address);
  };
}

/** Hands each request to the proxy on its way, if there is one. */
function throughProxy(findProxy: FindProxy): Dispatcher.DispatcherComposeInterceptor {
  const routeBy = (uri: string | null): Dispatcher => {
    const known = routes.get(uri);
    if (known) return known;
    const route =
      uri === null
        ? new DirectAgent(PATIENCE)
        : new (loadProxyAgent())({ ...PATIENCE, uri, proxyTunnel: false });
    routes.set(uri, route);
    return route;
  };

  return (dispatch) => (options, handler) => {
    const send = (uri: string | null) => routeBy(uri).dispatch(options, handler);
    const address = new URL(String(options.origin));
    if (isOwnMachine(address.hostname)) return dispatch(options, handler);
    const proxy = findProxy(address);
    if (!(proxy instanceof Promise)) return send(proxy);
    proxy.then(send, (error) => {
      console.warn('[Network] The proxy script failed; connecting directly:', String(error));
      send(null);
    });
    return true;
  };
}

function loadProxyAgent(): typeof ProxyAgent {
  // Secure connections are asked for with a method that only the package's entry would add.
  load('undici/lib/dispatcher/dispatcher.js').prototype.connect = load('undici/lib/api/api-connect.js');
  return load('undici/lib/dispatcher/proxy-agent.js');
}

/** Never behind a proxy, whatever the settings say. */
const isOwnMachine = (host: string) =>
  host === 'localhost' ||
  host.endsWith('.localhost') ||
  host === '[::1]' ||
  /^127\.\d+\.\d+\.\d+$/.test(host);
