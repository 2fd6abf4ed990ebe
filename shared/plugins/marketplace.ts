import type { PluginManifest, PluginPermission } from './manifest.ts';

/** A plugin's texts in one language. */
interface PluginTexts {
  name?: string;
  description?: string;
  longDescription?: string;
}

/** A plugin as the marketplace shows it. */
export interface PluginMarketplaceEntry {
  /** A domain read backwards. */
  id: string;
  name: string;
  description: string;
  /** By language. */
  locales?: Record<string, PluginTexts>;
  /** The address of an image. */
  icon?: string;
  downloads: number;
  category?: string;
  featured?: boolean;
}

export interface PluginMarketplaceDetail extends PluginMarketplaceEntry {
  author?: string;
  version: string;
  longDescription?: string;
  screenshots?: string[];
  permissions?: string[];
}

export const PLUGIN_MARKETPLACE_SEARCH_TOOL_NAME = 'searchPluginMarketplace';

/** A plugin as models hear of it, and as the chat's cards offer it. */
export interface PluginSearchResult {
  id: string;
  name: string;
  description: string;
  category?: string;
  installed: boolean;
}

export interface InstalledPluginInfo
  extends Pick<
    PluginManifest,
    'id' | 'name' | 'version' | 'description' | 'author' | 'icon' | 'locales' | 'permissions'
  > {
  grantedPermissions: PluginPermission[];
  /** Its window is open, or will be at the next start. */
  enabled: boolean;
  /** In UTC, as the database writes times. */
  installedAt: string;
  updatedAt: string;
}

/** The plugin's text in the language of the interface, in whatever region, else its own. */
export function resolveLocalizedField(
  locales: PluginMarketplaceEntry['locales'],
  language: string,
  field: keyof PluginTexts,
  fallback: string,
): string {
  const wanted = new Intl.Locale(language).maximize();
  const isWanted = (code: string) => {
    try {
      const locale = new Intl.Locale(code).maximize();
      return locale.language === wanted.language && locale.script === wanted.script;
    } catch {
      return false;
    }
  };
  const texts = locales?.[language] ?? Object.entries(locales ?? {}).find(([code]) => isWanted(code))?.[1];
  return texts?.[field] || fallback;
}

/** A plugin that the user has sent to be reviewed. */
export interface PluginSubmission {
  id: string;
  name: string;
  version: string;
  status: string;
  /** Why it was rejected, among others. */
  reviewNotes?: string | null;
}
