import { hash, randomUUID } from 'node:crypto';
import { setTimeout as sleep } from 'node:timers/promises';

export interface StreamDefinition {
  /** The buckets (sets of rows) that a subscription brings this user. Asked again after every change. */
  buckets(user: string, parameters: Readonly<Record<string, unknown>>): readonly string[];
  /** Low numbers come first. Priority 0 is applied even while local changes wait for their upload. */
  priority?: 0 | 1 | 2 | 3;
  /** Sent unasked to everybody who doesn't decline default streams. */
  isDefault?: boolean;
}

/** What a client says when it opens its stream. */
export interface StreamRequest {
  client_id?: string;
  /** What it holds already; `after` is the last operation it has of the bucket. */
  buckets?: { name: string; after: string }[];
  streams?: { include_defaults?: boolean; subscriptions: Subscription[] };
}

interface Subscription {
  stream: string;
  parameters: Record<string, unknown> | null;
  override_priority: number | null;
}

interface Operation {
  op_id: string;
  op: 'PUT' | 'REMOVE';
  object_type: string;
  object_id: string;
  checksum: number;
  data: string | null;
}

interface OfferedBucket {
  bucket: string;
  checksum: number;
  count: number;
  priority: number;
  /** Positions in the request's subscriptions or, for default streams, in the checkpoint's `streams`. */
  subscriptions: ({ sub: number } | { default: number })[];
}

interface Connection {
  user: string;
  request: StreamRequest;
  /** The last operation that the client has of each bucket. */
  positions: Map<string, number>;
  offered?: Map<string, OfferedBucket>;
  writeCheckpoint?: number;
  send(line: object): void;
  cut(): void;
}

export interface SyncService {
  /** Every opened stream, oldest first. */
  readonly requests: readonly StreamRequest[];
  signIn(user: string, lifetimeMs?: number): { token: string; expiresAt: Date };
  /** Changes made without waiting in between reach the clients as one checkpoint. */
  put(bucket: string, table: string, id: string, row: Readonly<Record<string, string | number | null>>): void;
  remove(bucket: string, table: string, id: string): void;
  /** Announces a wrong checksum to the clients that hold the bucket. */
  damage(bucket: string): void;
  /** Answers the next request for a stream with this HTTP status. */
  refuse(status: number): void;
  /** Breaks off all streams, as a lost network does. */
  cut(): void;
  /** From now on a change comes down only so long after it was made: the real service reads the database's log. */
  delay(ms: number): void;
  /** As after a rebuild of the service's own data: it counts the write checkpoints of each client from 1 again. */
  rebuild(): void;
  /** Serves `POST /sync/stream` and `GET /write-checkpoint2.json`. */
  answer(request: Request): Promise<Response>;
}

const ROWS_PER_LINE = 1000;
const EXPIRY_WARNING_MS = 20_000;

/** Speaks to real sync clients as the cloud's sync service does. Its rows live in memory. */
export function createSyncService(
  definitions: Readonly<Record<string, StreamDefinition>>,
  /** Clients prolong their subscriptions whenever they hear one. */
  keepAliveMs = 20_000,
): SyncService {
  const requests: StreamRequest[] = [];
  const sessions = new Map<string, { user: string; expiresAt: number }>();
  const buckets = new Map<string, Operation[]>();
  const writeCheckpoints = new Map<string, number>();
  const requestedCheckpoints = new Map<string, number>();
  const connections = new Set<Connection>();
  const damaged = new Set<string>();
  const refusals: number[] = [];
  let lastOperation = 0;
  let announcing = false;
  let delayMs = 0;
  /** What clients are still to hear of, in its order. */
  let arrivals = Promise.resolve();

  /** The service knows of a change once it has read it from the database, and of a write checkpoint after those before it. */
  function arrive(change: () => void): void {
    if (delayMs === 0) change();
    else {
      const time = sleep(delayMs, undefined, { ref: false });
      arrivals = arrivals.then(() => time).then(change);
    }
  }

  function append(bucket: string, object_type: string, object_id: string, data: string | null): void {
    const operations = buckets.get(bucket) ?? [];
    buckets.set(bucket, operations);
    const op = data === null ? 'REMOVE' : 'PUT';
    // Clients only add the checksums up, so any 32-bit number will do.
    const checksum = hash('sha256', `${op} ${object_type} ${object_id} ${data}`, 'buffer').readUInt32LE();
    lastOperation += 1;
    operations.push({ op_id: `${lastOperation}`, op, object_type, object_id, checksum, data });
    announce();
  }

  function announce(): void {
    if (announcing) return;
    announcing = true;
    setImmediate(() => {
      announcing = false;
      for (const connection of connections) update(connection);
    });
  }

  /** Sends what changed since the last time: a checkpoint, its rows by priority, and the word that it is complete. */
  function update(connection: Connection): void {
    const { request, user, positions, send, offered: before } = connection;
    const { streams, offered } = offer(connection);
    const changed = [...offered.values()].filter(({ bucket, checksum, count }) => {
      const old = before?.get(bucket);
      return old?.checksum !== checksum || old.count !== count;
    });
    const removed = [...(before?.keys() ?? [])].filter((bucket) => !offered.has(bucket));
    const writeCheckpoint = writeCheckpoints.get(`${user} ${request.client_id}`);
    const acknowledges = writeCheckpoint !== connection.writeCheckpoint;
    if (before && !changed.length && !removed.length && !acknowledges) return;
    connection.offered = offered;
    connection.writeCheckpoint = writeCheckpoint;
    // The client forgets what isn't offered; should the bucket come back, it needs all of it.
    for (const bucket of positions.keys()) if (!offered.has(bucket)) positions.delete(bucket);
    const last_op_id = `${lastOperation}`;
    const head = { last_op_id, ...(writeCheckpoint && { write_checkpoint: `${writeCheckpoint}` }) };
    if (before) send({ checkpoint_diff: { ...head, removed_buckets: removed, updated_buckets: changed } });
    else send({ checkpoint: { ...head, buckets: changed, streams } });

    const byPriority = changed.toSorted((one, other) => one.priority - other.priority);
    for (const [index, { bucket, priority }] of byPriority.entries()) {
      sendRows(connection, bucket);
      const next = byPriority[index + 1];
      if (next && next.priority > priority) send({ partial_checkpoint_complete: { last_op_id, priority } });
    }
    send({ checkpoint_complete: { last_op_id } });
  }

  function sendRows({ positions, send }: Connection, bucket: string): void {
    let after = positions.get(bucket) ?? 0;
    const missing = (buckets.get(bucket) ?? []).filter(({ op_id }) => Number(op_id) > after);
    for (let start = 0; start < missing.length; start += ROWS_PER_LINE) {
      const data = missing.slice(start, start + ROWS_PER_LINE);
      const next = Number(data.at(-1)?.op_id);
      const has_more = start + ROWS_PER_LINE < missing.length;
      send({ data: { bucket, after: `${after}`, has_more, data, next_after: `${next}` } });
      after = next;
    }
    positions.set(bucket, after);
  }

  /** What the request's subscriptions bring its user now. Streams that don't exist are passed over in silence. */
  function offer({ user, request, positions }: Connection) {
    const streams: { name: string; is_default: boolean; errors: never[] }[] = [];
    const offered = new Map<string, OfferedBucket>();

    function add(name: string, subscription?: Subscription, sub?: number): void {
      const definition = definitions[name];
      if (!definition) return;
      let position = streams.findIndex((stream) => stream.name === name);
      if (position < 0) {
        position = streams.push({ name, is_default: definition.isDefault ?? false, errors: [] }) - 1;
      }
      const reason = sub === undefined ? { default: position } : { sub };
      const priority = subscription?.override_priority ?? definition.priority ?? 3;
      for (const bucket of definition.buckets(user, subscription?.parameters ?? {})) {
        const same = offered.get(bucket);
        if (same) {
          same.subscriptions.push(reason);
          same.priority = Math.min(same.priority, priority);
          continue;
        }
        const operations = buckets.get(bucket) ?? [];
        const sum = operations.reduce((total, { checksum }) => total + checksum, 0);
        if (!positions.has(bucket)) damaged.delete(bucket);
        const checksum = (sum + (damaged.has(bucket) ? 1 : 0)) % 2 ** 32;
        const count = operations.length;
        offered.set(bucket, { bucket, checksum, count, priority, subscriptions: [reason] });
      }
    }

    for (const [name, { isDefault }] of Object.entries(definitions)) {
      if (isDefault && request.streams?.include_defaults !== false) add(name);
    }
    for (const [sub, subscription] of (request.streams?.subscriptions ?? []).entries()) {
      add(subscription.stream, subscription, sub);
    }
    return { streams, offered };
  }

  function follow(user: string, expiresAt: number, request: StreamRequest): ReadableStream<Uint8Array> {
    const encoder = new TextEncoder();
    let leave = () => {};
    return new ReadableStream<Uint8Array>({
      start(controller) {
        const send = (line: object) => controller.enqueue(encoder.encode(`${JSON.stringify(line)}\n`));
        const lifetime = expiresAt - Date.now();
        const keepAlive = () => send({ token_expires_in: Math.ceil((expiresAt - Date.now()) / 1000) });
        const expire = () => {
          send({ token_expires_in: 0 });
          leave();
          controller.close();
        };
        const timers = [setInterval(keepAlive, keepAliveMs), setTimeout(expire, lifetime)];
        if (lifetime > EXPIRY_WARNING_MS) timers.push(setTimeout(keepAlive, lifetime - EXPIRY_WARNING_MS));
        leave = () => {
          for (const timer of timers) clearTimeout(timer);
          connections.delete(connection);
        };
        const cut = () => {
          leave();
          controller.error(new Error('The connection was cut'));
        };
        const positions = new Map(request.buckets?.map(({ name, after }) => [name, Number(after)]));
        const connection: Connection = { user, request, positions, send, cut };
        connections.add(connection);
        update(connection);
      },
      cancel: () => leave(),
    });
  }

  function cut(): void {
    for (const connection of connections) connection.cut();
  }

  return {
    requests,
    signIn(user, lifetimeMs = 3_600_000) {
      const token = randomUUID();
      const expiresAt = Date.now() + lifetimeMs;
      sessions.set(token, { user, expiresAt });
      return { token, expiresAt: new Date(expiresAt) };
    },
    put(bucket, table, id, row) {
      const data = JSON.stringify({ id, ...row });
      arrive(() => append(bucket, table, id, data));
    },
    remove: (bucket, table, id) => arrive(() => append(bucket, table, id, null)),
    damage(bucket) {
      damaged.add(bucket);
      announce();
    },
    refuse: (status) => void refusals.push(status),
    cut,
    delay(ms) {
      delayMs = ms;
    },
    rebuild() {
      writeCheckpoints.clear();
      requestedCheckpoints.clear();
      arrivals = Promise.resolve();
      cut();
    },
    async answer(request) {
      const { pathname, searchParams } = new URL(request.url);
      const session = sessions.get(request.headers.get('authorization')?.replace('Token ', '') ?? '');
      if (!session || session.expiresAt <= Date.now()) return refusal(401, 'PSYNC_S2103', 'JWT has expired');
      if (pathname === '/write-checkpoint2.json') {
        const client = `${session.user} ${searchParams.get('client_id')}`;
        const checkpoint = (requestedCheckpoints.get(client) ?? 0) + 1;
        requestedCheckpoints.set(client, checkpoint);
        arrive(() => {
          writeCheckpoints.set(client, checkpoint);
          announce();
        });
        return Response.json({ data: { write_checkpoint: `${checkpoint}` } });
      }
      const status = refusals.shift();
      if (status) return refusal(status, 'PSYNC_S2003', 'Service temporarily unavailable');
      const opened = (await request.json()) as StreamRequest;
      requests.push(opened);
      const lines = follow(session.user, session.expiresAt, opened);
      return new Response(lines, { headers: { 'content-type': 'application/x-ndjson' } });
    },
  };
}

function refusal(status: number, code: string, description: string): Response {
  return Response.json({ error: { code, status, description, name: 'ServiceError' } }, { status });
}
