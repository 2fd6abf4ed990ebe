/*
 * Plays a realtime service over WebSocket, whose messages are JSON arrays of five parts. A
 * client's join names the table changes it wants and is kept as a channel; `tell` then sends a
 * change to the channels whose listeners match. Channels last as long as their socket, so after
 * `lose` and `revive` a client has to connect and join again.
 */
import type { WebSocket } from 'ws';
import type { ServiceServer } from './server.ts';

type Frame = [
  join: string | null,
  reference: string | null,
  topic: string,
  event: string,
  payload: { config?: { postgres_changes?: Listener[] }; access_token?: string },
];

interface Listener {
  event: 'INSERT' | 'UPDATE' | '*';
  schema: string;
  table: string;
  filter?: string;
}

/**
 * Joined under `join` and `topic`, which go back in each message so that the client can tell its
 * channels apart.
 */
interface Channel {
  readonly socket: WebSocket;
  readonly join: string | null;
  readonly topic: string;
  readonly listeners: (Listener & { id: number })[];
}

export interface ChangeFeed {
  /** A row for this user was written. */
  tell(table: string, recipientId: string): void;
  /** Cuts all connections; until `revive`, none comes about. */
  lose(): void;
  revive(): void;
  readonly listeners: ReadonlySet<WebSocket>;
}

/** Tells clients of written rows. A client joins a channel for them, and hears nothing before a message of the system's. */
export function addChangeFeed(server: ServiceServer): ChangeFeed {
  const channels = new Set<Channel>();
  let isLost = false;
  let lastId = 0;

  // `reference` repeats that of the request being answered, and is null for what the server sends
  // unasked.
  const send = ({ socket, join, topic }: Channel, reference: string | null, event: string, payload: object) =>
    socket.send(JSON.stringify([join, reference, topic, event, payload]));

  const listeners = server.sockets('/realtime/v1/websocket', (socket) => {
    if (isLost) return socket.terminate();
    socket.on('close', () => {
      for (const channel of channels) if (channel.socket === socket) channels.delete(channel);
    });
    socket.on('message', (text) => {
      const [join, reference, topic, event, { config }] = JSON.parse(String(text)) as Frame;
      const asked = config?.postgres_changes ?? [];
      // Built for other messages too, since `send` needs one to answer them, but kept only for a
      // join. Ids count on across all sockets, so no two listeners share one.
      const channel = { socket, join, topic, listeners: asked.map((one) => ({ ...one, id: ++lastId })) };
      const isJoin = event === 'phx_join';
      const response = isJoin ? { postgres_changes: channel.listeners } : {};
      // A fresh token gets no answer.
      if (event !== 'access_token') send(channel, reference, 'phx_reply', { status: 'ok', response });
      if (!isJoin) return;
      channels.add(channel);
      const message = 'Subscribed to PostgreSQL';
      send(channel, null, 'system', { extension: 'postgres_changes', status: 'ok', message, channel: topic });
    });
  });

  return {
    listeners,
    tell(table, recipientId) {
      for (const channel of channels) {
        // The filter must match to the letter: `tell('notes', 'u1')` reaches "recipient_id=eq.u1",
        // and a listener without a filter hears nothing.
        const heard = channel.listeners.filter(
          (one) =>
            one.table === table && one.event !== 'UPDATE' && one.filter === `recipient_id=eq.${recipientId}`,
        );
        if (heard.length === 0) continue;
        const record = { recipient_id: recipientId };
        const columns = [{ name: 'recipient_id', type: 'uuid' }];
        const commit_timestamp = new Date().toISOString();
        const data = {
          type: 'INSERT',
          schema: 'public',
          table,
          record,
          columns,
          commit_timestamp,
          errors: null,
        };
        // One message for each channel, however many of its listeners match; `ids` names them.
        send(channel, null, 'postgres_changes', { ids: heard.map(({ id }) => id), data });
      }
    },
    lose() {
      // Set before the sockets are cut, so a client that connects again at once is turned away.
      isLost = true;
      for (const socket of listeners) socket.terminate();
    },
    revive() {
      isLost = false;
    },
  };
}
