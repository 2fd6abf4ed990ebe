import type { SpeakerNames } from '#shared/transcript/entry.ts';
import { normalizeSpeakerId, parseSpeakerIndex, resolveSpeakerName } from '#shared/transcript/speakers.ts';
import type { SupportedUiLanguage } from '#shared/ui-language.ts';

/** Something that was said while a note is recorded. */
export interface LiveLine {
  readonly text: string;
  readonly speaker?: string | undefined;
}

/** Speakers without a name. They go into messages, so they follow the interface even where its texts are English. */
const SPEAKER_LABEL: Record<SupportedUiLanguage, string> = {
  ko: '화자 {{number}}',
  en: 'Speaker {{number}}',
  ja: '話者{{number}}',
  'zh-Hans': '说话人 {{number}}',
  'zh-Hant': '說話者 {{number}}',
  de: 'Sprecher {{number}}',
  fr: 'Locuteur {{number}}',
  es: 'Hablante {{number}}',
  it: 'Parlante {{number}}',
};

/** A paragraph for each turn, with the speaker's name in front where there is one. */
export function liveText(
  lines: readonly LiveLine[],
  names: SpeakerNames | undefined,
  language: SupportedUiLanguage,
): string {
  const paragraphs: string[] = [];
  let last: string | undefined;
  for (const { text, speaker: id } of lines) {
    const speaker = normalizeSpeakerId(id);
    if (speaker === undefined) paragraphs.push(text);
    else if (speaker === last) paragraphs.push(`${paragraphs.pop()} ${text}`);
    else {
      const label = SPEAKER_LABEL[language].replace('{{number}}', String(parseSpeakerIndex(speaker) + 1));
      paragraphs.push(`*${resolveSpeakerName(speaker, names) || label}*: ${text}`);
    }
    last = speaker;
  }
  return paragraphs.join('\n');
}
