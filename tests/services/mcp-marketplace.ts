import { createHash, randomUUID } from 'node:crypto';
import type { CloudAccounts } from './accounts.ts';
import type { ServiceServer } from './server.ts';

/** The servers that the cloud offers, and its word with GitHub. */
export interface CloudMcp {
  /** As they stand in the list. */
  readonly entries: object[];
  /** What installing one takes, by its id. */
  readonly installs: Map<string, object>;
  /** Puts a bundle into the marketplace. */
  offerBundle(id: string, bytes: Uint8Array): void;
  /** What it was asked to send to GitHub, by whom. */
  readonly githubRequests: { user: string; fields: Record<string, string> }[];
}

export function addMcpRoutes(server: ServiceServer, accounts: CloudAccounts): CloudMcp {
  const mcp: CloudMcp = {
    entries: [],
    installs: new Map(),
    githubRequests: [],
    offerBundle(id, bytes) {
      const sha256 = createHash('sha256').update(bytes).digest('hex');
      mcp.entries.push({ id, name: id, displayName: `${id} bundle`, serverType: 'node', version: '1.0.0' });
      mcp.installs.set(id, {
        name: id,
        download: { url: `${server.url}/bundles/${id}.mcpb`, size: bytes.length, sha256 },
      });
      server.on('GET', `/bundles/${id}.mcpb`, () => new Response(bytes as BodyInit));
    },
  };
  server.on('GET', '/api/mcp', () => Response.json({ ok: true, servers: mcp.entries }));
  server.on('GET', '/api/mcp/:id/download', (_request, { id = '' }) =>
    Response.json(mcp.installs.get(decodeURIComponent(id)) ?? { ok: false, error: 'No such server' }),
  );
  server.on(
    'POST',
    '/api/mcp/oauth/github/token',
    accounts.asUser(async ({ email }, request) => {
      mcp.githubRequests.push({ user: email, fields: (await request.json()) as Record<string, string> });
      return Response.json({ access_token: `gho_${randomUUID()}`, token_type: 'bearer', scope: 'repo' });
    }),
  );
  return mcp;
}
