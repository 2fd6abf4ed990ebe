import type { TextLookup } from './text-lookup.ts';

const NO_BREAK_SPACE = '\u00a0';

/** The chosen model as the model selector names it. `t` reads the `transcript` texts. */
export function selectedModelName(
  name: string,
  { maxMode, detailedSummary }: { maxMode: boolean; detailedSummary: boolean },
  t: TextLookup,
): string {
  const base = maxMode ? `${name} MAX` : name;
  return detailedSummary ? `${base} · ${t('modelPicker.detailedShort')}` : base;
}

/** Which models a route uses at the moment; lines break only between their names. */
export function featuredModelsText(names: readonly string[], t: TextLookup): string | undefined {
  if (names.length === 0) return undefined;
  const models = names.map((name) => name.replaceAll(' ', NO_BREAK_SPACE)).join(', ');
  return t('modelPicker.featuredModels', { models: `\n${models}` });
}
