/** Finds the query as it stands, in capitals or not. The query must not be empty. */
export function createSearchQueryRegex(query: string): RegExp {
  return new RegExp(query.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'), 'gi');
}
