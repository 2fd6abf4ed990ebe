/** Making one takes longer than a hundred names. */
const names = new Map<string, Intl.DisplayNames>();

/** "ko" is "Korean" in English; the code itself where nobody has a name for it. */
export function recognitionLanguageName(language?: string | null, display?: string | null): string {
  const code = language || display || 'en';
  const shown = display || 'en';
  try {
    const known = names.get(shown) ?? new Intl.DisplayNames([shown], { type: 'language' });
    names.set(shown, known);
    return known.of(code) ?? code;
  } catch {
    return code;
  }
}

/** The name on a button or in a list: several languages write it small, which is right only within a sentence. */
export function languageLabel(language?: string | null, display?: string | null): string {
  const name = recognitionLanguageName(language, display);
  return name === language ? name : name.charAt(0).toLocaleUpperCase(display || 'en') + name.slice(1);
}
