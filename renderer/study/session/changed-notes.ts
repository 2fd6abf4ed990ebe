const versionOf = (fingerprint: string) =>
  fingerprint.includes(':') ? fingerprint.slice(0, fingerprint.indexOf(':')) : 'v1';

/** The notes that no longer say what a quiz was made from, as far as this device can tell. */
export function changedStudyNoteIds(
  sourceHashes: Readonly<Record<string, string>>,
  local: Readonly<Record<string, string>>,
): string[] {
  return Object.entries(sourceHashes).flatMap(([noteId, then]) => {
    const now = local[noteId];
    return now && now !== then && versionOf(now) === versionOf(then) ? [noteId] : [];
  });
}
