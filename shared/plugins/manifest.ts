import * as v from 'valibot';

/** What a plugin may ask for. Each operation of its `orvo` stands under one of them. */
export const PLUGIN_PERMISSIONS = [
  'storage',
  'appState:read',
  'events:subscribe',
  'notes:read',
  'notes:write',
  'notes:select',
  'folders:write',
  'recording:control',
  'ai:chat',
  'files:read',
  'files:write',
  'settings:read',
  'transcription:run',
] as const;
export type PluginPermission = (typeof PLUGIN_PERMISSIONS)[number];

const shortText = v.pipe(v.string(), v.trim(), v.minLength(1), v.maxLength(200));
/** Both name folders, so neither may lead out of the one above. */
const folderName = v.pipe(
  v.string(),
  v.maxLength(100),
  v.regex(/^[A-Za-z0-9]+(?:[._+-][A-Za-z0-9]+)*$/, 'Only letters, digits and single . _ + - between them'),
);

/** The `manifest.json` of a plugin. */
export const pluginManifestSchema = v.object({
  id: folderName,
  version: folderName,
  name: shortText,
  description: v.optional(v.string()),
  author: v.optional(v.string()),
  /** Paths inside of the bundle. */
  icon: v.optional(v.string()),
  entry: v.pipe(v.string(), v.minLength(1)),
  permissions: v.array(v.picklist(PLUGIN_PERMISSIONS)),
  sdkVersion: v.string(),
  locales: v.optional(
    v.record(
      v.string(),
      v.object({
        name: v.optional(v.string()),
        description: v.optional(v.string()),
        longDescription: v.optional(v.string()),
      }),
    ),
  ),
});
export type PluginManifest = v.InferOutput<typeof pluginManifestSchema>;
