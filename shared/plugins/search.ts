import type { PluginMarketplaceEntry } from './marketplace.ts';

/** What it does is part of Orvo itself by now. */
export const QUIZ_PLUGIN_ID = 'io.tolva.quiz-generator';

/** By what people ask for when they mean a plugin; the likeliest first. */
const ROLES: Readonly<Record<string, readonly string[]>> = {
  [QUIZ_PLUGIN_ID]: ['퀴즈', '문제', '시험 문제', '이해도 확인', 'quiz', 'question', 'test knowledge'],
};

type SearchedPlugin = Pick<PluginMarketplaceEntry, 'id' | 'name' | 'description' | 'category' | 'locales'>;

function searchedText({ id, name, description, category, locales = {} }: SearchedPlugin): string {
  const translated = Object.values(locales).flatMap((texts) => [
    texts.name,
    texts.description,
    texts.longDescription,
  ]);
  return [id, name, description, category, ...translated].filter(Boolean).join(' ').toLowerCase();
}

/** The higher, the better it fits; below 0 it doesn't. */
export function scorePlugin(entry: SearchedPlugin, query: string): number {
  const wanted = query.trim().toLowerCase();
  if (wanted === '') return 0;
  const text = searchedText(entry);
  if (text.includes(wanted)) return 200;
  const role = (ROLES[entry.id] ?? []).findIndex((alias) => wanted.includes(alias));
  if (role >= 0) return 100 - role;
  const words = wanted.split(/\s+/);
  return words.every((word) => text.includes(word)) ? 10 * words.length : -1;
}
