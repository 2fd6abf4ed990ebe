/*
 * Reads a bundle's manifest and applies the rules that follow from it. The text is parsed as JSON
 * and then checked against a schema, whose output has the defaults filled in, so later code can
 * count on `args`, `env` and `user_config` being there. `launchOn` settles the command for a
 * platform, and `assertSupportedBundle` judges that result. The other functions compare settings
 * with the fields the manifest declares.
 */
import { readFile } from 'node:fs/promises';
import path from 'node:path';
import * as v from 'valibot';
import type { McpBundleField, McpBundleValue } from '#shared/mcp/servers.ts';

/** What the author of a bundle says of it, in its `manifest.json`. What Orvo doesn't use may look as it likes. */

const value = v.union([v.string(), v.number(), v.boolean(), v.array(v.string())]);
const texts = v.record(v.string(), v.string());

/**
 * Missing `args` and `env` become empty here. The overrides further down get no such defaults, so
 * that `launchOn` can tell an entry left out from one that is empty.
 */
const launch = v.object({
  command: v.string(),
  args: v.optional(v.array(v.string()), []),
  env: v.optional(texts, {}),
});

/**
 * `type` may be any string. `problemOf` knows `boolean` and `number` and treats the others, such
 * as `directory`, as text.
 */
const field = v.object({
  type: v.string(),
  title: v.optional(v.string()),
  description: v.optional(v.string()),
  required: v.optional(v.boolean()),
  sensitive: v.optional(v.boolean()),
  multiple: v.optional(v.boolean()),
  default: v.optional(value),
  min: v.optional(v.number()),
  max: v.optional(v.number()),
});

const manifestSchema = v.object({
  name: v.pipe(v.string(), v.nonEmpty()),
  version: v.string(),
  display_name: v.optional(v.string()),
  description: v.optional(v.string()),
  server: v.object({
    type: v.string(),
    mcp_config: v.object({
      ...launch.entries,
      platform_overrides: v.optional(
        v.record(
          v.string(),
          v.object({
            command: v.optional(v.string()),
            args: v.optional(v.array(v.string())),
            env: v.optional(texts),
          }),
        ),
      ),
    }),
  }),
  compatibility: v.optional(v.object({ platforms: v.optional(v.array(v.string())) })),
  user_config: v.optional(v.record(v.string(), field), {}),
});

export type McpbManifest = v.InferOutput<typeof manifestSchema>;
export type BundleLaunch = v.InferOutput<typeof launch>;

export function parseMcpbManifest(text: string): McpbManifest {
  let content: unknown;
  try {
    content = JSON.parse(text);
  } catch (error) {
    throw new Error('MCP bundle manifest.json is not valid JSON', { cause: error });
  }
  // Unlike `parse`, `safeParse` doesn't throw, so the issues can be summed up in one message.
  const result = v.safeParse(manifestSchema, content);
  if (result.success) return result.output;
  throw new Error(`MCP bundle manifest.json is invalid: ${v.summarize(result.issues)}`);
}

export const readBundleManifest = async (folder: string): Promise<McpbManifest> =>
  parseMcpbManifest(await readFile(path.join(folder, 'manifest.json'), 'utf8'));

/** How the server is started here. */
export function launchOn({ server }: McpbManifest, platform: string): BundleLaunch {
  // An override replaces entry by entry and is never merged. Given the usual command `a.exe` and
  // `{ command: 'node', args: ['b'] }` for `linux`, the result there is `node` with `b` and the
  // usual `env`. An empty `args` in the override also wins, as `??` passes over only null and
  // undefined.
  const { platform_overrides: overrides = {}, ...usual } = server.mcp_config;
  const own = Object.hasOwn(overrides, platform) ? overrides[platform] : undefined;
  return {
    command: own?.command ?? usual.command,
    args: own?.args ?? usual.args,
    env: own?.env ?? usual.env,
  };
}

/** Fails unless Orvo can run it: it brings the runtime for one kind only. */
export function assertSupportedBundle(manifest: McpbManifest, platform: string): void {
  const { type } = manifest.server;
  if (type !== 'node') throw new Error(`Only Node.js MCP bundles are supported (this bundle is "${type}")`);
  const platforms = manifest.compatibility?.platforms;
  // Without a list every platform is allowed; an empty list allows none.
  if (platforms && !platforms.includes(platform)) {
    throw new Error(`This MCP bundle does not support ${platform}`);
  }
  const { command, args } = launchOn(manifest, platform);
  if (command !== 'node') throw new Error('Node MCP bundles must declare "node" as their command');
  if (args.length === 0) throw new Error('MCP bundle launch config is missing the server entry script');
}

type Fields = Readonly<Record<string, McpBundleField>>;

/** The required settings that have no value yet. */
export function missingRequiredUserConfig(
  fields: Fields,
  values: Readonly<Record<string, McpBundleValue>>,
  configuredSecretKeys: readonly string[],
): string[] {
  // Blank text and an empty list count as missing: `'  '` and `[]` do, `0` and `false` don't.
  const isMissing = (given: McpBundleValue | undefined) =>
    given === undefined ||
    (typeof given === 'string' ? given.trim() === '' : Array.isArray(given) && given.length === 0);
  // A secret counts as given by its key alone, since its value is not passed in here.
  return Object.entries(fields)
    .filter(
      ([key, { required }]) => required && !configuredSecretKeys.includes(key) && isMissing(values[key]),
    )
    .map(([key]) => key);
}

/** A value as its field wants it; any other fails. */
export function coerceUserConfigValue(
  key: string,
  field: McpBundleField,
  given: McpBundleValue,
): McpBundleValue {
  // Nothing is converted: for a number field, `'5'` fails and does not become 5.
  const problem = problemOf(field, given);
  if (problem) throw new Error(`MCP bundle setting "${key}" ${problem}`);
  return given;
}

/**
 * Returns the end of a sentence that begins with the setting's name, or undefined if the value
 * fits. The limits are inclusive: with `max` 9, the value 9 passes and 10 gives `must be at most
 * 9`. `multiple` has no effect on booleans and numbers.
 */
function problemOf({ type, multiple, min, max }: McpBundleField, given: McpBundleValue): string | undefined {
  if (type === 'boolean') return typeof given === 'boolean' ? undefined : 'must be a boolean';
  if (type === 'number') {
    if (typeof given !== 'number' || Number.isNaN(given)) return 'must be a number';
    if (min !== undefined && given < min) return `must be at least ${min}`;
    return max !== undefined && given > max ? `must be at most ${max}` : undefined;
  }
  if (multiple) return Array.isArray(given) ? undefined : 'must be a list of strings';
  return typeof given === 'string' ? undefined : 'must be a string';
}
