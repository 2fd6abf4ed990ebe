/*
 * Answers a device that asks whether the rows it names are held here with the content it expects.
 * Each row is looked up through `find`, its verification payload is hashed with SHA-256, and the
 * result must equal the digest in the request; one miss makes the whole answer false.
 */
import { hash } from 'node:crypto';
import { verificationPayload } from '#main/transfers/content/row-digests.ts';
import type { CloudAccounts, CloudUser } from './accounts.ts';
import type { ServiceServer } from './server.ts';
import type { Row } from './sync.ts';

interface Asked {
  readonly requestId: string;
  readonly spaceId: string | null;
  readonly rows: readonly { table: string; id: string; digest: string }[];
}

/** Says whether the rows that devices have sent are those that somebody moves: it knows them from their uploads alone. */
export function addTransferRoutes(
  server: ServiceServer,
  accounts: CloudAccounts,
  find: (user: CloudUser, table: string, id: string) => Row | undefined,
): void {
  server.on(
    'POST',
    '/sync/transfers/verify',
    accounts.asUser(async (user, request) => {
      const { requestId, spaceId, rows } = (await request.json()) as Asked;
      const isHere = ({ table, id, digest }: Asked['rows'][number]) => {
        const row = find(user, table, id);
        return row && hash('sha256', verificationPayload(table as never, row)) === digest;
      };
      // More than 64 rows give false before one of them is looked up, while an empty list counts
      // as verified.
      const verified = rows.length <= 64 && rows.every(isHere);
      return Response.json({ version: 1, requestId, userId: user.id, spaceId, verified });
    }),
  );
}
