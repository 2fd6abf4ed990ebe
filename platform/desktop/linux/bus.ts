import type { MessageBus } from 'dbus-native';
import type { Stop } from '#shared/emitter.ts';

/** The message buses (D-Bus) of the session and of the system, each connected when first asked for. */
export interface Buses {
  /** Null where there is no bus; a bus that went away is asked for anew by the next call. */
  session(): Promise<MessageBus | null>;
  system(): Promise<MessageBus | null>;
  /** A connection to the session's bus for one owner, who closes it: objects and names on it are nobody else's. */
  separate(): Promise<MessageBus | null>;
  close(): void;
}

const CONNECT_TIMEOUT_MS = 5000;

export function createBuses(environment: NodeJS.ProcessEnv = process.env): Buses {
  const runtime = environment.XDG_RUNTIME_DIR;
  const addresses = {
    session: environment.DBUS_SESSION_BUS_ADDRESS || (runtime ? `unix:path=${runtime}/bus` : null),
    system: environment.DBUS_SYSTEM_BUS_ADDRESS || 'unix:path=/var/run/dbus/system_bus_socket',
  };
  const connections = new Map<string, Promise<MessageBus | null>>();
  // A missing bus is asked for again and again, but one line about it is enough.
  const missing = new Set<string>();

  let closed = false;

  function connect(kind: keyof typeof addresses): Promise<MessageBus | null> {
    if (closed) return Promise.resolve(null);
    const known = connections.get(kind);
    if (known) return known;
    const address = addresses[kind];
    const forget = () => connections.delete(kind);
    const connecting = address ? open(address, forget) : Promise.resolve(null);
    connections.set(kind, connecting);
    return connecting;
  }

  async function open(address: string, onClosed: () => void): Promise<MessageBus | null> {
    try {
      return await connectTo(address, onClosed);
    } catch (error) {
      if (!missing.has(address)) console.info(`[Desktop] No message bus at ${address}:`, errorText(error));
      missing.add(address);
      onClosed();
      return null;
    }
  }

  return {
    session: () => connect('session'),
    system: () => connect('system'),
    separate: async () => (addresses.session ? open(addresses.session, () => {}) : null),
    close() {
      closed = true;
      for (const connection of connections.values()) connection.then((bus) => bus?.close());
      connections.clear();
    },
  };
}

const errorText = (error: unknown) => (error instanceof Error ? error.message : String(error));

async function connectTo(address: string, onClosed: () => void): Promise<MessageBus> {
  const { default: dbus } = await import('dbus-native');
  const bus = dbus.createClient({ busAddress: address });
  bus.connection.on('close', onClosed);
  await new Promise<void>((resolve, reject) => {
    // Stays for later errors too: each is followed by 'close', which says all that anybody needs.
    bus.connection.on('error', reject);
    bus.connection.once('close', () => reject(new Error('closed')));
    bus.getId().then(() => resolve(), reject);
    setTimeout(() => reject(new Error('no answer')), CONNECT_TIMEOUT_MS).unref();
  });
  return bus;
}

export interface Service {
  destination: string;
  path: string;
  interface: string;
}

export function call<T = unknown>(
  bus: MessageBus,
  service: Service,
  member: string,
  signature = '',
  ...body: unknown[]
): PromiseLike<T> {
  // A body without a signature is refused.
  return bus.invoke<T>({ ...service, member, ...(signature && { signature, body }) });
}

export function readProperty<T>(bus: MessageBus, service: Service, name: string): PromiseLike<T> {
  const properties = { ...service, interface: 'org.freedesktop.DBus.Properties' };
  return call<T>(bus, properties, 'Get', 'ss', service.interface, name);
}

export interface SignalSource {
  path: string;
  interface: string;
  member: string;
  /** Only signals whose first argument is this text. */
  firstArgument?: string;
}

/** Resolves once the bus delivers the signal. */
export async function onSignal(
  bus: MessageBus,
  source: SignalSource,
  listener: (...values: unknown[]) => void,
): Promise<Stop> {
  const key = bus.mangle(source.path, source.interface, source.member);
  const receive = (values: unknown[] | undefined) => {
    if (source.firstArgument === undefined || values?.[0] === source.firstArgument)
      listener(...(values ?? []));
  };
  bus.signals.on(key, receive);
  const filter = source.firstArgument === undefined ? '' : `,arg0='${source.firstArgument}'`;
  const rule = await bus.watch(
    `type='signal',path='${source.path}',interface='${source.interface}',member='${source.member}'${filter}`,
  );
  return () => {
    bus.signals.off(key, receive);
    rule.remove().catch(() => {});
  };
}

/** Tells whenever a service comes (true) or goes (false). */
export function onOwnerChanged(
  bus: MessageBus,
  name: string,
  listener: (present: boolean) => void,
): Promise<Stop> {
  return onSignal(
    bus,
    {
      path: '/org/freedesktop/DBus',
      interface: 'org.freedesktop.DBus',
      member: 'NameOwnerChanged',
      firstArgument: name,
    },
    (_name, _old, owner) => listener(owner !== ''),
  );
}
