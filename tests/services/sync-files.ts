/*
 * Answers three routes about the bytes of synced files. Two hand out an address in the object
 * store for the device's own GET or PUT, so the bytes don't pass through here; the third copies a
 * stored file to the key behind an upload address. Each asks `find` for the row first, and a file
 * that the user may not have gets the same 404 as an unknown one.
 */
import type { CloudAccounts, CloudUser } from './accounts.ts';
import type { ObjectStore } from './object-store.ts';
import type { ServiceServer } from './server.ts';
import type { Row } from './sync.ts';

interface SyncedFiles {
  readonly files: ObjectStore;
  /** The row of a file, if the user may have it. */
  find(user: CloudUser, fileRefId: string): Row | undefined;
}

/** Where the bytes of a file lie, by its row. */
export const objectKey = ({ user_id, id }: Row) => `sync-blobs/v1/users/${user_id}/files/${id}`;

/** Says where devices may leave and fetch the bytes of files whose rows the cloud has. */
export function addFileRoutes(
  server: ServiceServer,
  accounts: CloudAccounts,
  { files, find }: SyncedFiles,
): void {
  const addRoute = (route: string, method: 'GET' | 'PUT', headersFor: (row: Row) => Record<string, string>) =>
    server.on(
      'POST',
      `/sync/blobs/${route}`,
      accounts.asUser(async (user, request) => {
        const { file_ref_id } = (await request.json()) as { file_ref_id: string };
        const row = find(user, file_ref_id);
        if (!row) return UNKNOWN_FILE();
        const { url, headers, expiresAt } = files.address(method, objectKey(row), headersFor(row));
        return Response.json({
          url,
          method,
          file_ref_id,
          r2_key: objectKey(row),
          expires_in: files.addressSeconds,
          expires_at: expiresAt.toISOString(),
          headers,
        });
      }),
    );
  // The type comes from the row, not from the request.
  addRoute('upload-url', 'PUT', ({ mime_type }) => ({ 'content-type': String(mime_type) }));
  addRoute('download-url', 'GET', () => ({ 'x-amz-checksum-mode': 'ENABLED' }));

  server.on(
    'POST',
    '/sync/blobs/copy-to-share',
    accounts.asUser(async (user, request) => {
      const { file_ref_id, upload_url } = (await request.json()) as Record<string, string>;
      const row = find(user, String(file_ref_id));
      if (!row) return UNKNOWN_FILE();
      // A row can exist without its bytes, which is a conflict and not an unknown file.
      if (!files.keys().includes(objectKey(row))) return new Response('The file is gone', { status: 409 });
      await files.copy(objectKey(row), files.keyOf(String(upload_url)));
      return new Response(null, { status: 204 });
    }),
  );
}

/**
 * A function, because the body of a response can be read only once and each request needs its own.
 */
const UNKNOWN_FILE = () => Response.json({ code: 'sync_file_ref_not_found' }, { status: 404 });
