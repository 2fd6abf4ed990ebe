import * as v from 'valibot';
import type {
  InstalledPluginInfo,
  PluginMarketplaceDetail,
  PluginMarketplaceEntry,
  PluginSubmission,
} from '#shared/plugins/marketplace.ts';
import { operation, programDomain, screenDomain } from './operation.ts';

const id = v.string();

/** In all of them `enabled` tells whether the plugin's window is open. */
export const plugins = programDomain<PluginEvents>({ insideOnly: true }).operations({
  listInstalled: operation([]).answers<InstalledPluginInfo[]>(),
  /** Asks for a ZIP file, or for the manifest in a plugin's folder. Null when the user has chosen none. */
  install: operation([]).answers<InstalledPluginInfo | null>({ windowOnly: true }),
  /** Opens the plugin's window, or closes it. Null when it isn't installed. */
  setEnabled: operation([id, v.boolean()]).answers<InstalledPluginInfo | null>(),
  uninstall: operation([id]).answers<{ ok: boolean }>(),
  /** Pages for those who make plugins. */
  guideLinks: operation([]).answers<PluginGuideLinks>(),
  /** Asks for the ZIP file, and sends it with these notes to be reviewed. Null when the user has chosen none. */
  submit: operation([v.nullable(v.string())]).answers<PluginSubmission | null>({ windowOnly: true }),
  /** None while nobody is signed in. */
  listSubmissions: operation([]).answers<PluginSubmission[]>(),
});

export interface PluginGuideLinks {
  template?: string;
  /** The source of a plugin to learn from. */
  example?: string;
  sdk?: string;
  /** The documentation for language models. */
  guide?: string;
}

export interface PluginEvents {
  /** A plugin's window has opened or closed. */
  stateChanged: { pluginId: string; enabled: boolean };
}

/** Between the notes on screen and the plugins that work with them. */
export const pluginNotes = screenDomain<PluginNoteEvents>({ insideOnly: true }).operations({
  /** The note that the main window shows. */
  setActive: operation([v.nullable(v.string())]).answers<void>(),
});

export interface PluginNoteEvents {
  /** A plugin wants the user to see a note. */
  selected: { noteId: string };
}

const filter = v.object({
  q: v.optional(v.string()),
  category: v.optional(v.string()),
  featured: v.optional(v.boolean()),
});
export type PluginFilter = v.InferInput<typeof filter>;

export const pluginMarketplace = programDomain({ insideOnly: true }).operations({
  list: operation([v.optional(filter)]).answers<{
    plugins: PluginMarketplaceEntry[];
    categories: string[];
  }>(),
  getDetail: operation([id]).answers<PluginMarketplaceDetail>(),
  install: operation([id]).answers<InstalledPluginInfo>(),
});
