/** Languages as POSIX names them (`ko_KR.UTF-8`), turned into BCP 47 tags (`ko-KR`). */

const LANGUAGE_WITHOUT_LOCALE = 'en-US';

const SCRIPTS: Record<string, string> = { latin: 'Latn', cyrillic: 'Cyrl', devanagari: 'Deva' };

export function localeFromEnvironment(environment: NodeJS.ProcessEnv): string {
  const name = environment.LC_ALL || environment.LC_MESSAGES || environment.LANG;
  return (name && languageTag(name)) || LANGUAGE_WITHOUT_LOCALE;
}

export function preferredLanguagesFromEnvironment(environment: NodeJS.ProcessEnv): string[] {
  const name = environment.LC_ALL || environment.LC_MESSAGES || environment.LANG;
  const locale = localeFromEnvironment(environment);
  // `LANGUAGE` counts only where a locale is set, as in every other program of the desktop.
  if (!name || !languageTag(name)) return [locale];
  const wanted = (environment.LANGUAGE ?? '').split(':').map(languageTag);
  return [...new Set([...wanted.filter((tag) => tag !== null), locale])];
}

/** Null for `C`, `POSIX` and what isn't a language at all. */
function languageTag(posixName: string): string | null {
  const [, language, region, modifier] =
    /^([a-z]{2,3})(?:[_-]([a-z]{2}|\d{3}))?(?:\.[^@]*)?(?:@(\w+))?$/i.exec(posixName.trim()) ?? [];
  if (!language) return null;
  const script = SCRIPTS[modifier?.toLowerCase() ?? ''];
  const parts = [language, script, region, modifier === 'valencia' ? modifier : undefined];
  return Intl.getCanonicalLocales(parts.filter(Boolean).join('-'))[0] ?? null;
}
