/**
 * Revision stamps made by SQL alone, in the same form as those made in code (`#main/foundation/records/hlc.ts`): stamps are
 * compared as text, so one of another form would sort wrongly for ever.
 */

const CURRENT_STAMP = "strftime('%Y-%m-%dT%H:%M:%fZ', 'now') || '-0000'";

/** The `updated_hlc` of a new row. */
export const NEW_ROW_REVISION_SQL = `(${CURRENT_STAMP})`;

const digits = (count: number) => '[0-9]'.repeat(count);
const STAMP_PATTERN = `${digits(4)}-${digits(2)}-${digits(2)}T${digits(2)}:${digits(2)}:${digits(2)}.${digits(3)}Z-${digits(4)}`;

/**
 * The stamp after the one in `column`: the current time, or, when the clock stands still or went back, the smallest
 * stamp above the old one. So two edits in one millisecond still get two revisions, in order.
 */
export function nextRevisionSql(column: string): string {
  return `CASE
      WHEN ${CURRENT_STAMP} > ${column} OR ${column} NOT GLOB '${STAMP_PATTERN}' THEN ${CURRENT_STAMP}
      WHEN substr(${column}, 26) < '9999' THEN substr(${column}, 1, 25) || printf('%04d', substr(${column}, 26) + 1)
      ELSE coalesce(strftime('%Y-%m-%dT%H:%M:%fZ', substr(${column}, 1, 24), '+0.001 seconds') || '-0000', ${CURRENT_STAMP})
    END`;
}
