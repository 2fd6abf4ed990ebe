/** Column names of an update come from its record, so they are checked before they enter the SQL text. */
export function assertUpdatableColumns(updates: object, updatable: readonly string[]): void {
  const refused = Object.keys(updates).filter((key) => !updatable.includes(key));
  if (refused.length > 0) throw new Error(`Cannot update column: ${refused.join(', ')}`);
}
