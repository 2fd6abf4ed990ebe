/*
 * Stores the chats in which automations are built, for all accounts in one list with the latest
 * saved first within each group. Reading shows only those of the running account, without their
 * accountId. Writing replaces the whole list and then tells of the change.
 */
import { settingsStorage } from '#main/foundation/settings/store.ts';
import type { BuilderDraft, NewBuilderDraft, ShownBuilderDraft } from '#shared/automations/builder.ts';
import { MAX_BUILDER_DRAFTS } from '../constants.ts';
import { isOwn, ownerId, tellOfChange } from './owner.ts';

const stored = () => settingsStorage.get('automations', 'builderDrafts') ?? [];

function write(drafts: BuilderDraft[]): void {
  settingsStorage.set('automations', 'builderDrafts', drafts);
  tellOfChange();
}

export const listBuilderDrafts = (): ShownBuilderDraft[] =>
  stored()
    .filter(isOwn)
    .map(({ accountId: _, ...draft }) => draft);

export function saveBuilderDraft({ id, context, messages, automationId }: NewBuilderDraft): void {
  const accountId = ownerId();
  if (accountId === null) throw new Error('No account to keep the chat for');
  const updatedAt = new Date().toISOString();
  const draft = { id, accountId, context, messages, updatedAt, ...(automationId && { automationId }) };
  const drafts = [draft, ...stored().filter((one) => one.id !== id)];
  const loose = drafts.filter((one) => !one.automationId);
  // Chats tied to an automation come first and are never cut; only loose ones are limited. With a
  // limit of 20, a 21st loose chat pushes out the one saved longest ago.
  write([...drafts.filter((one) => one.automationId), ...loose.slice(0, MAX_BUILDER_DRAFTS)]);
}

export const deleteBuilderDraft = (id: string): void =>
  write(stored().filter((one) => one.id !== id || !isOwn(one)));
