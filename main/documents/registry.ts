import { getAccountOperationContext, runWithAccountOperation } from '#main/database/operation-context.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import type { UnsavedText } from '#shared/notes/unsaved-text.ts';
import { SESSION_SWEEP_INTERVAL_MS } from './constants.ts';
import { MeetingNotesService } from './meeting-notes-service.ts';

/** For calls outside every account. */
const outsideAccounts = new MeetingNotesService();
const services = new Map<DataStore, MeetingNotesService>();

/** The live documents of the notes that the running work belongs to. */
export function getMeetingNotesService(): MeetingNotesService {
  const context = getAccountOperationContext();
  if (!context) return outsideAccounts;
  const service = services.get(context.dataStore) ?? new MeetingNotesService(context);
  services.set(context.dataStore, service);
  return service;
}

/** For the end of the program: from then on no document takes edits. */
export async function flushAllMeetingNotesServices(): Promise<void> {
  for (const service of allServices()) await service.flushAllPendingSaves();
}

/**
 * Stores every open document, or those of one account, and answers what can't be stored: the user decides what happens
 * to it.
 */
export async function saveOpenDocuments(accountId?: string): Promise<UnsavedText[]> {
  const unsaved: UnsavedText[] = [];
  for (const service of allServices()) {
    if (accountId !== undefined && service.accountContext?.accountId !== accountId) continue;
    for (const { noteId, content } of await service.saveAll()) {
      const { richTextValueToMarkdown } = await import('#shared/rich-text/markdown.ts');
      unsaved.push({ title: await titleOf(service, noteId), markdown: richTextValueToMarkdown(content) });
    }
  }
  return unsaved;
}

async function titleOf({ accountContext }: MeetingNotesService, noteId: string): Promise<string> {
  const read = () => DatabaseService.getInstance().lectureNotes.getLectureNoteById(noteId);
  // The store that takes no text may not give any either.
  const note = await (accountContext ? runWithAccountOperation(accountContext, read) : read()).catch(
    () => null,
  );
  return note?.title ?? '';
}

/**
 * Before the account's store closes. Fails while a text can't be stored, unless the user has given it up; the notes then
 * stay open.
 */
export async function closeAccountMeetingNotes(
  accountId: string | null,
  { mayLoseText = false } = {},
): Promise<void> {
  for (const [store, service] of services) {
    if (service.accountContext?.accountId !== accountId) continue;
    await service.dispose({ mayLoseText });
    services.delete(store);
  }
}

/** Closes documents that nobody uses any more, for as long as the program runs. Answers what stops it. */
export function startClosingIdleDocuments(): () => void {
  const timer = setInterval(() => {
    for (const service of allServices()) void service.cleanupInactiveSessions();
  }, SESSION_SWEEP_INTERVAL_MS);
  return () => clearInterval(timer);
}

const allServices = () => [outsideAccounts, ...services.values()];
