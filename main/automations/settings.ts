import type { NamespaceOptions } from '#main/foundation/settings/store.ts';
import type { BuilderDraft } from '#shared/automations/builder.ts';
import type { Automation, AutomationRun } from '#shared/automations/runs.ts';
import type { HandledRecord } from './program/workers.ts';
import type { DueRun } from './store/due-runs.ts';

/** Of all accounts on this device; each record names its own. */
export interface AutomationSettings {
  /** In the order in which they were made. */
  automations: Automation[];
  /** The latest first. */
  runs: AutomationRun[];
  /** Automations that ran by themselves, each with its note; the latest last. */
  firedKeys: string[];
  /** What check steps have handled, by automation, step and key. Written as a whole: keys may hold dots. */
  processed?: Record<string, HandledRecord>;
  builderDrafts?: BuilderDraft[];
}

/** By run and step, what a retry needs whole and the runs hold only the beginning of. */
export interface AutomationTexts {
  texts: Record<string, Record<string, string>>;
}

declare module '#shared/settings.ts' {
  interface SettingsNamespaces {
    routines: { routines: object[]; idempotencyKeys: object[]; runs: object[] };
    automations: AutomationSettings;
    automationTexts: AutomationTexts;
    automationsDue: { due: DueRun[] };
  }
}

export const ROUTINES_SETTINGS: NamespaceOptions<'routines'> = {
  name: 'routines',
  defaults: { routines: [], idempotencyKeys: [], runs: [] },
};

export const AUTOMATIONS_SETTINGS: NamespaceOptions<'automations'> = {
  name: 'automations',
  isCoreOnly: true,
  defaults: { automations: [], runs: [], firedKeys: [] },
};

/** A file of its own: it is rarely written, and the runs with each report of a step. */
export const AUTOMATION_TEXTS: NamespaceOptions<'automationTexts'> = {
  name: 'automationTexts',
  isCoreOnly: true,
  defaults: { texts: {} },
};

/** A file of its own as well: it is written before and after each run, and small. */
export const AUTOMATIONS_DUE: NamespaceOptions<'automationsDue'> = {
  name: 'automationsDue',
  isCoreOnly: true,
  defaults: { due: [] },
};
