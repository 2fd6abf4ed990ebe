/** Where Orvo's own windows load the pictures of installed plugins from. */
export const PLUGIN_ICON_PATH = '/plugin-icon/';

/** Undefined for a plugin without a picture, or with one that isn't its own. */
export function pluginIconUrl({
  id,
  icon = '',
}: {
  id: string;
  icon?: string | undefined;
}): string | undefined {
  const parts = icon.replaceAll('\\', '/').replace(/^\/+/, '').split('/');
  if (parts[0] === '' || parts.includes('..')) return undefined;
  return PLUGIN_ICON_PATH + [id, ...parts].map(encodeURIComponent).join('/');
}
