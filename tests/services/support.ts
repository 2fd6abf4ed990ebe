/*
 * Registers the upload route for logs and returns the array it fills, oldest first, so the caller
 * sees what came in. File parts are unpacked and kept as text; the manifest is read from its own
 * field.
 */
import { gunzipSync } from 'node:zlib';
import type { ServiceServer } from './server.ts';

export interface ReceivedLogs {
  manifest: Record<string, unknown>;
  email: string | null;
  /** The texts of the files by their names in the form. */
  files: Record<string, string>;
}

/** Takes in the logs that users send, and hands out receipts. */
export function addSupportRoutes(server: ServiceServer): ReceivedLogs[] {
  const received: ReceivedLogs[] = [];
  server.on('POST', '/api/support/logs', async (request) => {
    const form = await request.formData();
    const files: ReceivedLogs['files'] = {};
    for (const [name, part] of form) {
      if (typeof part !== 'string') files[name] = gunzipSync(await part.arrayBuffer()).toString();
    }
    const manifest = JSON.parse(String(form.get('manifest')));
    // Added before the receipt is made, so the first upload counts 1 + 1 = 2, padded to
    // LOG-TEST2222.
    received.push({ manifest, email: form.get('email') as string | null, files });
    const day = 24 * 60 * 60 * 1000;
    return Response.json({
      ok: true,
      data: {
        code: `LOG-TEST${String(received.length + 1).padStart(4, '2')}`,
        files: manifest.files.map(({ name, status }: Record<string, string>) => ({ name, status })),
        expiresAt: new Date(Date.now() + day).toISOString(),
      },
    });
  });
  return received;
}
