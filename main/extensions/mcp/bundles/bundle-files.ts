import { readdir, rm } from 'node:fs/promises';
import path from 'node:path';
import { userDataPath } from '#main/foundation/process/user-data.ts';
import { secretId } from '../records.ts';
import type { McpStore } from '../store.ts';

/** Where bundles lie, each in a folder with the id of its server. */
const bundlesFolder = () => path.join(userDataPath(), 'mcp-bundles');

export const mcpBundleDir = (name: string): string => path.join(bundlesFolder(), name);

export const removeBundleFiles = (name: string): Promise<void> =>
  rm(mcpBundleDir(name), { recursive: true, force: true, maxRetries: 3 });

/** What the end of the program has cut off: half unpacked bundles, and those whose server was never added or is gone. */
export async function removeLeftBundles(store: McpStore): Promise<void> {
  const folders = await readdir(bundlesFolder()).catch(() => []);
  const known = new Set(store.servers().map(({ id }) => id));
  await Promise.all(folders.filter((name) => !known.has(name)).map(removeBundleFiles));
}

/** The values that can be read, by the keys of the settings. */
export function readSettingSecrets(store: McpStore, serverId: string): Record<string, string> {
  const prefix = secretId.allSettings(serverId);
  return Object.fromEntries(
    store.secretIds(prefix).flatMap((id) => {
      const value = store.secret(id);
      return value === undefined ? [] : [[id.slice(prefix.length), value] as const];
    }),
  );
}
