import type { OperationName } from '#bridge/contract/contract.ts';

/**
 * Operations that keep what the user has just written or said: the last saves of open editors, the stop of a
 * recording. They still reach an account's store when the cloud has ended its session, until that store closes.
 * A room that saves on leaving or on stopping adds its operations here.
 */
const LAST_SAVES: ReadonlySet<string> = new Set<OperationName>([
  'lectureNotes:update',
  'lectureNotes:endTitleEditing',
  'noteComponents:create',
  'noteComponents:update',
  'noteComponents:writeMarkdown',
  'noteComponents:saveAnnotatedPdf',
]);

export function isLastSave(operation: string): boolean {
  return LAST_SAVES.has(operation);
}
