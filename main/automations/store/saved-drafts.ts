import type { Automation } from '#shared/automations/runs.ts';

/**
 * The automations that drafts have become since the program started, by the id under which each draft was tried. A try
 * that still runs, or waits, belongs to that automation from then on.
 */
const saved = new Map<string, Pick<Automation, 'id' | 'name'>>();

export function rememberSavedDraft(tryId: string, { id, name }: Automation): void {
  if (tryId !== id) saved.set(tryId, { id, name });
}

export const savedDraft = (tryId: string): Pick<Automation, 'id' | 'name'> | undefined => saved.get(tryId);

export const ownIdOf = (automationId: string): string => saved.get(automationId)?.id ?? automationId;
