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

/** Whatever can't be read counts as no settings. */
export function parseTeamSummarySettings(raw: string | null | undefined): TeamSummarySettings {
  try {
    const settings = JSON.parse(raw ?? '');
    if (Array.isArray(settings?.templates)) return settings;
  } catch {
    // Below.
  }
  return { templates: [] };
}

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
