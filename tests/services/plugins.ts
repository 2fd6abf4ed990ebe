/*
 * Plays the plugin catalogue and the way a plugin is submitted to it, all in memory. `offer` packs
 * a folder and makes it available to the catalogue and download routes. A submission takes three
 * requests: one for a staging key, one that puts the archive under that key, and one that names
 * the key, upon which the manifest is read from the archive. `review` then changes the stored
 * submission, and its user sees the verdict in the next list.
 */
import { createHash, randomUUID } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { strFromU8, unzipSync, zipSync } from 'fflate';
import type { PluginMarketplaceDetail, PluginSubmission } from '#shared/plugins/marketplace.ts';
import type { CloudAccounts } from './accounts.ts';
import type { ServiceServer } from './server.ts';

/** The catalogue of plugins, and those that wait for their review. */
export interface CloudPlugins {
  readonly entries: PluginMarketplaceDetail[];
  /** Puts the plugin in a folder into the catalogue. */
  offer(folder: string, more?: Partial<PluginMarketplaceDetail>): void;
  /** By whom and with which notes. */
  readonly submissions: { user: string; notes: string | null; submission: PluginSubmission }[];
  /** What the reviewers say. */
  review(name: string, verdict: Pick<PluginSubmission, 'status' | 'reviewNotes'>): void;
}

/**
 * The folder has to be flat: reading a subfolder as a file throws.
 */
export function packPlugin(folder: string): Uint8Array {
  return zipSync(
    Object.fromEntries(readdirSync(folder).map((name) => [name, readFileSync(path.join(folder, name))])),
  );
}

export function addPluginRoutes(server: ServiceServer, accounts: CloudAccounts): CloudPlugins {
  const downloads = new Map<string, object>();
  // Archives by staging key, from their upload until a submission names them.
  const staged = new Map<string, Uint8Array>();
  const plugins: CloudPlugins = {
    entries: [],
    submissions: [],
    offer(folder, more) {
      // Packed once, so that the size, the hash and the bytes that are served belong to the same
      // archive.
      const bytes = packPlugin(folder);
      const manifest = JSON.parse(readFileSync(path.join(folder, 'manifest.json'), 'utf8'));
      const { id, name, description, version, permissions } = manifest;
      // `more` comes last and wins over the manifest, and it can add what the manifest isn't asked
      // for, such as a category.
      plugins.entries.push({ id, name, description, version, permissions, downloads: 7, ...more });
      const sha256 = createHash('sha256').update(bytes).digest('hex');
      downloads.set(id, { url: `${server.url}/plugin-files/${id}.zip`, size: bytes.length, sha256 });
      server.on('GET', `/plugin-files/${id}.zip`, () => new Response(bytes as BodyInit));
    },
    review(name, verdict) {
      // The first submission of that name gets the verdict. For an unknown name it goes into an
      // empty object and changes nothing.
      const found = plugins.submissions.find(({ submission }) => submission.name === name);
      Object.assign(found?.submission ?? {}, verdict);
    },
  };
  server.on('GET', '/api/plugins', (request) => {
    const { searchParams } = new URL(request.url);
    // Without `q` this is the empty text, which is part of every name, so nothing is filtered out.
    const q = searchParams.get('q')?.toLowerCase() ?? '';
    const category = searchParams.get('category');
    // `featured` counts by being there, whatever its value.
    const found = plugins.entries.filter(
      (entry) =>
        entry.name.toLowerCase().includes(q) &&
        (category === null || entry.category === category) &&
        (!searchParams.has('featured') || entry.featured),
    );
    // Taken from the whole catalogue and not from what was found, so a search doesn't shorten the
    // list of categories. Entries without one add nothing.
    const categories = [...new Set(plugins.entries.flatMap((entry) => entry.category ?? []))];
    return Response.json({ ok: true, plugins: found, categories });
  });
  server.on('GET', '/api/plugins/:id', (_request, { id }) => {
    const plugin = plugins.entries.find((entry) => entry.id === id);
    // An unknown id is answered with status 200 as well, so a client has to look at `ok`.
    return Response.json(plugin ? { ok: true, plugin } : { ok: false, error: 'No such plugin' });
  });
  server.on('GET', '/api/plugins/:id/download', (_request, { id = '' }) => {
    const download = downloads.get(id);
    return Response.json(download ? { ok: true, download } : { ok: false, error: 'No such plugin' });
  });

  server.on(
    'POST',
    '/api/plugin-submissions/upload-url',
    accounts.asUser(() => {
      const stagingKey = randomUUID();
      return Response.json({ ok: true, stagingKey, uploadUrl: `${server.url}/plugin-staging/${stagingKey}` });
    }),
  );
  server.on('PUT', '/plugin-staging/:key', async (request, { key = '' }) => {
    // A second upload to the same key replaces the first.
    staged.set(key, new Uint8Array(await request.arrayBuffer()));
    return new Response();
  });
  server.on(
    'POST',
    '/api/plugin-submissions',
    accounts.asUser(async ({ email }, request) => {
      const { stagingKey, notes } = (await request.json()) as { stagingKey: string; notes: string | null };
      const manifest = unzipSync(staged.get(stagingKey) ?? new Uint8Array())['manifest.json'];
      if (!manifest)
        return Response.json({ ok: false, error: 'There is no manifest in it' }, { status: 400 });
      const { name, version } = JSON.parse(strFromU8(manifest));
      // This very object is kept and later changed by `review`; a copy in the list would leave the
      // verdict unseen.
      const submission = { id: randomUUID(), name, version, status: 'pending' };
      plugins.submissions.push({ user: email, notes, submission });
      return Response.json({ ok: true, submission });
    }),
  );
  server.on(
    'GET',
    '/api/plugin-submissions',
    accounts.asUser(({ email }) => {
      const own = plugins.submissions.filter(({ user }) => user === email);
      return Response.json({ ok: true, submissions: own.map(({ submission }) => submission) });
    }),
  );
  return plugins;
}
