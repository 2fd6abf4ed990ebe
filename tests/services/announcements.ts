import type { WebSocket } from 'ws';
import type { ServiceServer } from './server.ts';

export interface Announcements {
  /** By id; each names the platforms it is for. */
  readonly published: Map<string, Record<string, unknown> & { platforms: string[] }>;
  /** The programs that listen to the live channel now. */
  readonly listeners: ReadonlySet<WebSocket>;
  /** The shard of each connection so far. */
  readonly shards: string[];
  /** Tells every listener; a text goes out as it is. */
  tell(message: unknown): void;
}

/** The content service: a paged list, single announcements, and the live channel. */
export function addAnnouncementRoutes(server: ServiceServer): Announcements {
  const published: Announcements['published'] = new Map();
  const shards: string[] = [];
  server.on('GET', '/content/announcements', ({ url }) => {
    const query = new URL(url).searchParams;
    const platform = query.get('where[platforms.name][equals]') ?? '';
    const limit = Number(query.get('limit'));
    const page = Number(query.get('page'));
    const found = [...published.values()].filter(({ platforms }) => platforms.includes(platform));
    return Response.json({
      docs: found.slice((page - 1) * limit, page * limit),
      totalDocs: found.length,
      page,
    });
  });
  server.on('GET', '/content/announcements/:id', (_request, { id = '' }) => {
    const one = published.get(id);
    return one ? Response.json(one) : Response.json({ errors: [{ message: 'Not Found' }] }, { status: 404 });
  });
  const listeners = server.sockets('/content/live', (_socket, query) =>
    shards.push(query.get('shard') ?? ''),
  );
  return {
    published,
    listeners,
    shards,
    tell(message) {
      const text = typeof message === 'string' ? message : JSON.stringify(message);
      for (const listener of listeners) listener.send(text);
    },
  };
}
