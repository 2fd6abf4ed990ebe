import { filterWords } from '@platejs/combobox';

export interface ComboboxTerms {
  value: string;
  label?: string;
  group?: string;
  keywords?: readonly string[];
}

/** Every word of the search must stand in one of the item's terms; the last one may be unfinished. */
export function defaultFilter(
  { group, keywords = [], label, value }: ComboboxTerms,
  search: string,
): boolean {
  const terms = new Set(
    [value, ...keywords, group, label].filter((term) => term !== undefined && term !== ''),
  );
  return [...terms].some((term) => filterWords(term as string, search));
}
