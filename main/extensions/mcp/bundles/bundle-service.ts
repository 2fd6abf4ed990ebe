/*
 * Installs MCP bundles from archives and manages their settings. An installation unpacks into a
 * staging folder, checks the manifest there, renames the folder to the new server's id and only
 * then adds the server to the registry. Settings are split on the way: plain values go into the
 * record, sensitive ones are handed over as secrets. The manifest on disk is read again whenever
 * settings are shown or changed.
 */
import { randomUUID } from 'node:crypto';
import { readFile, rename } from 'node:fs/promises';
import type { McpBundleInput } from '#bridge/contract/mcp.ts';
import { extractZipToDirectory } from '#main/foundation/files/zip.ts';
import type { McpBundleConfig, McpBundleValue, McpServerView } from '#shared/mcp/servers.ts';
import { secretId } from '../records.ts';
import type { McpRegistry } from '../registry.ts';
import { mcpBundleDir, removeBundleFiles, removeLeftBundles } from './bundle-files.ts';
import {
  assertSupportedBundle,
  coerceUserConfigValue,
  launchOn,
  type McpbManifest,
  missingRequiredUserConfig,
  readBundleManifest,
} from './manifest.ts';

/** Servers that come as one file, with everything that they need. */
export class McpBundleService {
  readonly #registry: McpRegistry;
  readonly #platform: string;
  #tidied: Promise<void> | undefined;

  constructor(registry: McpRegistry, platform: string) {
    this.#registry = registry;
    this.#platform = platform;
  }

  /** Removes what earlier starts have left half done. Once, and before the first installation. */
  tidy(): Promise<void> {
    // Keeping the promise lets calls at the same time share one run. A failure is logged and
    // swallowed, so it neither stops an installation nor leads to a second try.
    this.#tidied ??= removeLeftBundles(this.#registry.store).catch((error) =>
      console.error('[MCPB] Failed to remove left bundles:', error),
    );
    return this.#tidied;
  }

  async installFromPath(file: string): Promise<McpServerView> {
    return this.installFromBuffer(await readFile(file));
  }

  /** A failure leaves nothing behind. A bundle that needs values first comes turned off. */
  async installFromBuffer(bytes: Uint8Array): Promise<McpServerView> {
    // Has to be over before the staging folder exists: tidying removes every folder whose name is
    // not the id of a known server, and would take this one too.
    await this.tidy();
    const staging = `.staging-${randomUUID()}`;
    const id = randomUUID();
    try {
      await extractZipToDirectory(bytes, mcpBundleDir(staging));
      const manifest = await readBundleManifest(mcpBundleDir(staging));
      assertSupportedBundle(manifest, this.#platform);
      await rename(mcpBundleDir(staging), mcpBundleDir(id));
      return this.#register(id, manifest);
    } catch (error) {
      // The failure may have come before or after the rename, so both names are removed; one that
      // doesn't exist does no harm. `allSettled` keeps a failed removal from hiding the first
      // error.
      await Promise.allSettled([staging, id].map(removeBundleFiles));
      throw error;
    }
  }

  #register(id: string, manifest: McpbManifest): McpServerView {
    const { name, version, display_name: displayName, description, user_config: fields } = manifest;
    const { command, args, env } = launchOn(manifest, this.#platform);
    const userConfig: Record<string, McpBundleValue> = {};
    const secrets = new Map<string, string>();
    // Defaults become the first values. A field without a default gets no entry, so a required one
    // counts as missing and the server starts turned off.
    for (const [key, { default: value, sensitive }] of Object.entries(fields)) {
      if (value === undefined) continue;
      if (sensitive) secrets.set(key, String(value));
      else userConfig[key] = value;
    }
    const now = new Date().toISOString();
    // `args` and `bundle.env` are stored with their placeholders, which are filled in at each
    // launch. `stdio.env` stays empty because a bundle's variables are taken from `bundle.env`.
    const server = {
      id,
      name: displayName || name,
      enabled: missingRequiredUserConfig(fields, userConfig, [...secrets.keys()]).length === 0,
      transport: 'stdio' as const,
      stdio: { command, args, env: [] },
      bundle: {
        name,
        version,
        ...(displayName && { displayName }),
        ...(description && { description }),
        env,
        userConfig,
      },
      createdAt: now,
      updatedAt: now,
    };
    return this.#registry.addBundle(server, secrets);
  }

  async getBundleConfig(serverId: string): Promise<McpBundleConfig> {
    const { bundle } = this.#registry.requireBundle(serverId);
    const {
      name,
      display_name: displayName,
      user_config: fields,
    } = await readBundleManifest(mcpBundleDir(serverId));
    const prefix = secretId.allSettings(serverId);
    // Only the keys of the secrets go out, never their values.
    const configuredSecrets = this.#registry.store
      .secretIds(prefix)
      .map((id) => id.slice(prefix.length))
      .filter((key) => fields[key]?.sensitive);
    const values = bundle.userConfig;
    return {
      serverId,
      bundleName: name,
      ...(displayName && { displayName }),
      fields,
      values,
      configuredSecrets,
      missingRequired: missingRequiredUserConfig(fields, values, configuredSecrets),
    };
  }

  /** All of it or nothing. */
  async configure(serverId: string, input: McpBundleInput): Promise<McpServerView> {
    this.#registry.requireBundle(serverId);
    const { user_config: fields } = await readBundleManifest(mcpBundleDir(serverId));
    // Fetched again, since the record may have changed while the manifest was read. Nothing below
    // waits, so no other change can slip in between this copy and the call that stores it.
    const values = { ...this.#registry.requireBundle(serverId).bundle.userConfig };
    const secrets = new Map<string, string | null>();
    for (const [key, given] of Object.entries(input)) {
      // Without `hasOwn`, a key such as `constructor` would be found on the prototype and pass as
      // a field.
      const field = Object.hasOwn(fields, key) ? fields[key] : undefined;
      if (!field) throw new Error(`Unknown MCP bundle setting "${key}"`);
      const value = given === null ? null : coerceUserConfigValue(key, field, given);
      if (field.sensitive) secrets.set(key, value === null ? null : String(value));
      else if (value === null) delete values[key];
      else values[key] = value;
    }
    return this.#registry.configureBundle(serverId, values, secrets);
  }
}
