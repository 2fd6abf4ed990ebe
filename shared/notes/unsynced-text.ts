const REASONS: ReadonlySet<string> = new Set([
  'personal_sync_disabled',
  'stale_hlc',
  'tombstone_exists',
  'space_member_required',
]);

/** Whether a change that isn't in the cloud may hold a text that can be brought back as a note. */
export function isRecoverableWrite({ table, reason }: { table: string; reason: string }): boolean {
  return ['lecture_notes', 'note_components'].includes(table) && REASONS.has(reason);
}
