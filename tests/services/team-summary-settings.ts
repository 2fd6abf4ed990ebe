/*
 * Applies one operation to a team's summary settings and returns the result as a new object; the
 * settings passed in stay as they were.
 */
import { randomUUID } from 'node:crypto';
import type { TeamSummarySettings } from '#shared/notes/team-summary-settings.ts';

export type SummarySettings = TeamSummarySettings;

/** Null when somebody else has changed the template since it was read. */
export function changeSummarySettings(
  { templates, ...settings }: SummarySettings,
  operation: Partial<Record<string, unknown>>,
  author: string,
): SummarySettings | null {
  const { op, templateId, name, prompt, makeDefault, baseUpdatedAt, keywords } = operation as Record<
    string,
    string
  >;
  const now = new Date().toISOString();
  switch (op) {
    case 'upsertTemplate': {
      const held = templates.find(({ id }) => id === templateId);
      // A template that was never edited has no updatedAt, so its createdAt is the stamp to match.
      // An unknown id is no conflict: it leads to a new template.
      if (held && baseUpdatedAt !== (held.updatedAt ?? held.createdAt)) return null;
      // A new template gets a fresh id, not the one that was sent.
      const id = held?.id ?? randomUUID();
      const text = { name: name ?? '', prompt: prompt ?? '' };
      const next = held
        ? { ...held, ...text, updatedAt: now }
        : { id, ...text, createdBy: author, createdAt: now };
      return {
        ...settings,
        templates: held ? templates.map((one) => (one === held ? next : one)) : [...templates, next],
        ...(makeDefault && { defaultTemplateId: id }),
      };
    }
    case 'deleteTemplate':
      // Deleting the default template also clears the default, so it can't point to one that is
      // gone.
      return {
        ...settings,
        ...(settings.defaultTemplateId === templateId && { defaultTemplateId: null }),
        templates: templates.filter(({ id }) => id !== templateId),
      };
    case 'setDefault':
      return { ...settings, templates, defaultTemplateId: templateId ?? null };
    case 'setKeywords':
      return { ...settings, templates, keywords: keywords ?? '' };
    default:
      // An unknown operation gives an unchanged copy, not null, which would read as a conflict.
      return { ...settings, templates };
  }
}
