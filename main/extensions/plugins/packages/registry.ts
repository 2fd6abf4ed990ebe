import { createHash, randomUUID } from 'node:crypto';
import { cp, mkdir, readdir, rename, rm } from 'node:fs/promises';
import path from 'node:path';
import * as v from 'valibot';
import type { DataStore } from '#main/database/store/data-store.ts';
import { readAll, readFirst, sql, write } from '#main/database/store/sql.ts';
import { syncToDisk } from '#platform/machine/disk.ts';
import {
  type PluginManifest,
  type PluginPermission,
  pluginManifestSchema,
} from '#shared/plugins/manifest.ts';
import type { InstalledPluginInfo } from '#shared/plugins/marketplace.ts';
import { entryPath, type PreparedBundle, readManifest, withPreparedBundle } from './prepared-bundle.ts';

interface PluginRow {
  id: string;
  version: string;
  name: string;
  description: string | null;
  author: string | null;
  manifest_json: string;
  enabled: number;
  granted_permissions: string;
  installed_at: string;
  updated_at: string;
}

/** What a plugin's files are served from. */
export interface PluginBundle {
  /**
   * Names its hosts and what the browser keeps for it. By a hash, so that no id can claim a host of Orvo's or of another
   * plugin; and another one after each removal, so that nobody finds what was there before.
   */
  readonly site: string;
  readonly manifest: PluginManifest;
  readonly folder: string;
}

export interface RunnablePlugin extends PluginBundle {
  readonly granted: ReadonlySet<PluginPermission>;
}

const COLUMNS = sql`id, version, name, description, author, manifest_json, enabled, granted_permissions, installed_at, updated_at`;

/** The plugins of this device: their files, and a row for each. Accounts share them. */
export class PluginRegistry {
  readonly #store: DataStore;
  readonly #folder: string;
  /** By plugin, the change of its files that ends last. */
  readonly #changes = new Map<string, Promise<unknown>>();

  constructor(store: DataStore, folder: string) {
    this.#store = store;
    this.#folder = folder;
  }

  /**
   * From a folder, a ZIP file or the bytes of one. Grants all that the manifest asks for. `expectedId` is whom the
   * bundle was announced as: another plugin's place isn't for it.
   */
  install(source: string | Uint8Array, expectedId?: string): Promise<InstalledPluginInfo> {
    return withPreparedBundle(source, (bundle) => {
      const { id } = bundle.manifest;
      if (expectedId !== undefined && id !== expectedId) {
        throw new Error('Downloaded plugin failed its integrity check');
      }
      return this.#inTurn(id, () => this.#take(bundle));
    });
  }

  async #take({ root, manifest }: PreparedBundle): Promise<InstalledPluginInfo> {
    const folder = path.join(this.#folder, manifest.id);
    const target = path.join(folder, manifest.version);
    await mkdir(folder, { recursive: true });
    await this.#tidy(folder);
    // Beside its place first: a disk that is full must not cost the version that works.
    const fresh = path.join(folder, `.new-${randomUUID()}`);
    const former = path.join(folder, `.old-${manifest.version}`);
    let hasFormer = false;
    try {
      await cp(root, fresh, { recursive: true, dereference: true });
      await syncToDisk(fresh);
      hasFormer = await moved(target, former);
      await rename(fresh, target);
      await this.#write(manifest, target);
    } catch (error) {
      await rm(fresh, { recursive: true, force: true });
      if (hasFormer) {
        await rm(target, { recursive: true, force: true });
        await rename(former, target);
      }
      throw error;
    }
    await rm(former, { recursive: true, force: true });
    return this.#require(manifest.id);
  }

  /** Before anything of them is read: without it a plugin whose update was cut off has no files until the next one. */
  async tidy(): Promise<void> {
    const entries = await readdir(this.#folder, { withFileTypes: true }).catch(() => []);
    for (const entry of entries) {
      if (!entry.isDirectory()) continue;
      await this.#tidy(path.join(this.#folder, entry.name)).catch((error) =>
        console.error(`[Plugins] The files of ${entry.name} can’t be tidied:`, error),
      );
    }
  }

  /** What the end of the program has cut off in the middle of an installation. */
  async #tidy(folder: string): Promise<void> {
    for (const name of await readdir(folder)) {
      const left = path.join(folder, name);
      const version = name.startsWith('.old-') ? name.slice('.old-'.length) : null;
      const isBack = version !== null && (await moved(left, path.join(folder, version)).catch(() => false));
      if (!isBack && name.startsWith('.')) await rm(left, { recursive: true, force: true });
    }
  }

  #write(manifest: PluginManifest, folder: string) {
    const { id, version, name, description = null, author = null, icon = null, entry } = manifest;
    const granted = JSON.stringify(manifest.permissions);
    return write(
      this.#store,
      sql`INSERT INTO installed_plugins
          (id, version, name, description, author, icon, entry, manifest_json, install_path, enabled, granted_permissions)
        VALUES (${id}, ${version}, ${name}, ${description}, ${author}, ${icon}, ${entry}, ${JSON.stringify(manifest)},
          ${folder}, 0, ${granted})
        ON CONFLICT (id) DO UPDATE SET version = excluded.version, name = excluded.name,
          description = excluded.description, author = excluded.author, icon = excluded.icon, entry = excluded.entry,
          manifest_json = excluded.manifest_json, install_path = excluded.install_path,
          granted_permissions = excluded.granted_permissions`,
    );
  }

  async list(): Promise<InstalledPluginInfo[]> {
    const rows = await readAll<PluginRow>(
      this.#store,
      sql`SELECT ${COLUMNS} FROM installed_plugins ORDER BY name COLLATE NOCASE, id COLLATE NOCASE`,
    );
    return rows.map(toInfo);
  }

  #read(id: string): Promise<PluginRow | null> {
    return readFirst(this.#store, sql`SELECT ${COLUMNS} FROM installed_plugins WHERE id = ${id}`);
  }

  async #require(id: string): Promise<InstalledPluginInfo> {
    const row = await this.#read(id);
    if (!row) throw new Error(`Plugin ${id} is not installed`);
    return toInfo(row);
  }

  /** Enabled or not. */
  async bundle(id: string): Promise<PluginBundle | null> {
    const row = await this.#read(id);
    return row && this.#bundleOf(row);
  }

  /** See `PluginBundle`. Also of a plugin that this Orvo can't run any more. */
  async site(id: string): Promise<string | null> {
    const row = await this.#read(id);
    return row && siteOf(row);
  }

  /** Null unless it is enabled. */
  async runnable(id: string): Promise<RunnablePlugin | null> {
    const row = await this.#read(id);
    if (row?.enabled !== 1) return null;
    const bundle = this.#bundleOf(row);
    entryPath(bundle.folder, bundle.manifest);
    return { ...bundle, granted: new Set(grantedTo(row)) };
  }

  async setEnabled(id: string, enabled: boolean): Promise<InstalledPluginInfo | null> {
    await write(this.#store, sql`UPDATE installed_plugins SET enabled = ${enabled ? 1 : 0} WHERE id = ${id}`);
    const row = await this.#read(id);
    return row && toInfo(row);
  }

  /** With all its versions and what it has stored. False when it wasn't installed. */
  uninstall(id: string): Promise<boolean> {
    return this.#inTurn(id, async () => {
      const row = await this.#read(id);
      if (!row) return false;
      // The row may be of another program, and its id lead anywhere.
      const folder = path.resolve(this.#folder, id);
      if (path.dirname(folder) === path.resolve(this.#folder))
        await rm(folder, { recursive: true, force: true });
      await this.#store.writeTransaction(async (transaction) => {
        await write(transaction, sql`DELETE FROM plugin_storage WHERE plugin_id = ${id}`);
        await write(transaction, sql`DELETE FROM installed_plugins WHERE id = ${id}`);
      });
      return true;
    });
  }

  /** The row's `install_path` may be of another computer, where the user had another name. */
  #bundleOf(row: PluginRow): PluginBundle {
    const manifest = readManifest(row.manifest_json);
    // It would run another plugin's files, with what that one has stored.
    if (manifest.id !== row.id) throw new Error(`The manifest of ${row.id} is that of ${manifest.id}`);
    const folder = path.resolve(this.#folder, manifest.id, manifest.version);
    return { site: siteOf(row), manifest, folder };
  }

  #inTurn<T>(id: string, work: () => Promise<T>): Promise<T> {
    const change = (this.#changes.get(id) ?? Promise.resolve()).then(work);
    const settled = change.catch(() => {});
    this.#changes.set(id, settled);
    void settled.then(() => {
      if (this.#changes.get(id) === settled) this.#changes.delete(id);
    });
    return change;
  }
}

/** False when there is nothing to move. */
async function moved(from: string, to: string): Promise<boolean> {
  try {
    await rename(from, to);
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
    return false;
  }
}

const siteOf = ({ id, installed_at: installedAt }: PluginRow): string =>
  createHash('sha256')
    .update(JSON.stringify([id, installedAt]))
    .digest('hex')
    .slice(0, 32);

function toInfo(row: PluginRow): InstalledPluginInfo {
  return {
    ...tellOf(row),
    grantedPermissions: grantedTo(row),
    enabled: row.enabled === 1,
    installedAt: row.installed_at,
    updatedAt: row.updated_at,
  };
}

/** What a list needs of the manifest. A plugin of which that can't be read is listed, too, for the user to remove it. */
function tellOf(row: PluginRow): Omit<PluginManifest, 'entry' | 'sdkVersion'> {
  try {
    const {
      entry: _,
      sdkVersion: __,
      ...told
    } = v.parse(pluginManifestSchema, JSON.parse(row.manifest_json));
    // By another id nobody could remove it.
    return { ...told, id: row.id };
  } catch (error) {
    console.warn(`[Plugins] The manifest of ${row.id} can't be read:`, error);
    const { id, version, name, description, author } = row;
    return {
      id,
      version,
      name,
      ...(description !== null && { description }),
      ...(author !== null && { author }),
      permissions: [],
    };
  }
}

/** None where nobody can tell. */
function grantedTo({ id, granted_permissions }: PluginRow): PluginPermission[] {
  try {
    return v.parse(pluginManifestSchema.entries.permissions, JSON.parse(granted_permissions));
  } catch (error) {
    console.warn(`[Plugins] The permissions of ${id} can't be read:`, error);
    return [];
  }
}
