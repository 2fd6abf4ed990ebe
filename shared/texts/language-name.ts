/** "ko" is "Korean" in English; the code itself where nobody has a name for it. */
export function recognitionLanguageName(language?: string | null, display?: string | null): string {
  const code = language || display || 'en';
  try {
    return new Intl.DisplayNames([display || 'en'], { type: 'language' }).of(code) ?? code;
  } catch {
    return code;
  }
}
