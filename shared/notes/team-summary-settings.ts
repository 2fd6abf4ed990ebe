import { isPlainObject, parsePlainObject } from '../plain-object.ts';

/** How a workspace wants its summaries; stored as JSON with the workspace. */
export interface SummaryTemplate {
  id: string;
  name: string;
  prompt: string;
  createdBy?: string;
  /** ISO times. */
  createdAt?: string;
  updatedAt?: string;
}

/** Whoever writes these settings keeps to them; lengths in characters. */
export const TEAM_SUMMARY_LIMITS = { maxTemplates: 20, nameMax: 50, promptMax: 4000, keywordsMax: 600 };

export interface TeamSummarySettings {
  templates: SummaryTemplate[];
  defaultTemplateId?: string | null;
  /** Separated by commas or lines. */
  keywords?: string;
}

export interface ResolvedSummarySettings {
  templates: (SummaryTemplate & { scope: 'workspace' })[];
  defaultTemplateId?: string;
  keywords?: string;
}

/** Other clients write them for a whole workspace: what can't be read is left out. */
export function parseTeamSummarySettings(raw: string | null | undefined): TeamSummarySettings {
  const { templates, defaultTemplateId, keywords } = parsePlainObject(raw) ?? {};
  if (!Array.isArray(templates)) return { templates: [] };
  return {
    templates: templates.filter(isTemplate),
    ...((typeof defaultTemplateId === 'string' || defaultTemplateId === null) && { defaultTemplateId }),
    ...(typeof keywords === 'string' && { keywords }),
  };
}

const isTemplate = (template: unknown): template is SummaryTemplate =>
  isPlainObject(template) &&
  [template.id, template.name, template.prompt].every((text) => typeof text === 'string');

const workspaceId = (id: string) => `workspace:${id}`;

/** Team spaces have settings too, from an earlier version; those of the workspace count alone. */
export function resolveWorkspaceSummarySettings(
  _teamSpaceRaw: string | null | undefined,
  workspaceRaw: string | null | undefined,
): ResolvedSummarySettings {
  const { templates, defaultTemplateId, keywords } = parseTeamSummarySettings(workspaceRaw);
  return {
    templates: templates.map((template) => ({
      ...template,
      id: workspaceId(template.id),
      scope: 'workspace',
    })),
    ...(defaultTemplateId && { defaultTemplateId: workspaceId(defaultTemplateId) }),
    ...(keywords !== undefined && { keywords }),
  };
}
