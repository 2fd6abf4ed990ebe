/** A long list of records of one kind with each field's name written once: shorter, and so sooner sent and read. */
export type Columns<Row> = { [Name in keyof Row]: Row[Name][] };

/** All rows have the fields of the first one. */
export function toColumns<Row extends object>(rows: readonly Row[]): Columns<Row> {
  const names = Object.keys(rows[0] ?? {}) as (keyof Row)[];
  return Object.fromEntries(names.map((name) => [name, rows.map((row) => row[name])])) as Columns<Row>;
}

export function fromColumns<Row extends object>(columns: Columns<Row>): Row[] {
  const fields = Object.entries(columns) as [keyof Row, Row[keyof Row][]][];
  const [first] = fields;
  return (first?.[1] ?? []).map((_value, index) => {
    const row = {} as Row;
    for (const [name, values] of fields) row[name] = values[index] as Row[keyof Row];
    return row;
  });
}
