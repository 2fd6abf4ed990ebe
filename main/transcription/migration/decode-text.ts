import { settingsStorage } from '#main/foundation/settings/store.ts';
import type { SupportedUiLanguage } from '#shared/ui-language.ts';

/** What spreadsheets and editors on Windows write where they aren't told otherwise. */
const OLDER_ENCODINGS: Partial<Record<SupportedUiLanguage, string>> = {
  ko: 'euc-kr',
  ja: 'shift_jis',
  'zh-Hans': 'gb18030',
  'zh-Hant': 'big5',
};

/** The text of a file that doesn't say how it was written. */
export function decodeText(data: Uint8Array): string {
  const [first, second] = data;
  if (first === 0xff && second === 0xfe) return new TextDecoder('utf-16le').decode(data);
  if (first === 0xfe && second === 0xff) return new TextDecoder('utf-16be').decode(data);
  const text = new TextDecoder().decode(data);
  const unreadable = text.match(/\uFFFD/g)?.length;
  if (!unreadable) return text;
  // A few broken letters among good ones are no other encoding.
  if (unreadable <= (text.match(/[^\p{ASCII}\uFFFD]/gu)?.length ?? 0)) return text;
  const encoding = OLDER_ENCODINGS[settingsStorage.get('settings', 'language')] ?? 'windows-1252';
  return new TextDecoder(encoding).decode(data);
}
