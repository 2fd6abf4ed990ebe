import type { DataStore, SqlRow, SqlValue, WriteResult } from './data-store.ts';

/** A piece of SQL together with the values of its placeholders, in the order in which they appear. */
export interface SqlFragment {
  readonly sql: string;
  readonly params: readonly SqlValue[];
}

/**
 * Builds a statement in which every value is a bound parameter. A fragment put into it brings its own values along:
 *
 *     sql`SELECT * FROM folders WHERE name = ${name} AND ${activeContentRowSql()}`
 */
export function sql(texts: TemplateStringsArray, ...values: (SqlValue | SqlFragment)[]): SqlFragment {
  let text = texts[0] ?? '';
  const params: SqlValue[] = [];
  values.forEach((value, index) => {
    if (isFragment(value)) {
      text += value.sql;
      params.push(...value.params);
    } else {
      text += '?';
      params.push(value);
    }
    text += texts[index + 1];
  });
  return { sql: text, params };
}

function isFragment(value: SqlValue | SqlFragment): value is SqlFragment {
  return typeof value === 'object' && value !== null && 'sql' in value;
}

/** Names and conditions that are fixed in the code; never text from outside. */
export function rawSql(text: string): SqlFragment {
  return { sql: text, params: [] };
}

export function joinSql(fragments: readonly SqlFragment[], separator: string): SqlFragment {
  return {
    sql: fragments.map((fragment) => fragment.sql).join(separator),
    params: fragments.flatMap((fragment) => fragment.params),
  };
}

/** The values as a one-column table, for `IN`: any number of them takes one parameter. */
export function valuesSql(values: Iterable<string | number>): SqlFragment {
  return sql`(SELECT value FROM json_each(${JSON.stringify([...values])}))`;
}

/** Column names are fixed in the calling code; a value may also be a piece of SQL. */
export function insertSql(
  table: string,
  values: Readonly<Record<string, SqlValue | SqlFragment>>,
): SqlFragment {
  const columns = Object.keys(values).join(', ');
  const list = joinSql(
    Object.values(values).map((value) => sql`${value}`),
    ', ',
  );
  return sql`INSERT INTO ${rawSql(table)} (${rawSql(columns)}) VALUES (${list})`;
}

export function readFirst<Row = SqlRow>(store: DataStore, query: SqlFragment): Promise<Row | null> {
  return store.getOptional<Row>(query.sql, query.params);
}

export function readAll<Row = SqlRow>(store: DataStore, query: SqlFragment): Promise<Row[]> {
  return store.getAll<Row>(query.sql, query.params);
}

/** Some tables come into a store only with their first row. */
export async function hasTable(store: DataStore, table: string): Promise<boolean> {
  const found = await readFirst(
    store,
    sql`SELECT 1 FROM sqlite_schema WHERE type = 'table' AND name = ${table}`,
  );
  return found !== null;
}

export function write(store: DataStore, statement: SqlFragment): Promise<WriteResult> {
  return store.execute(statement.sql, statement.params);
}
