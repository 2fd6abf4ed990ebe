/*
 * Turns the segments that have text into one prompt, asks the model once and shares the answer out
 * by position. Blank segments are left out of the request, and their indexes are kept so that the
 * pieces find their way back. The separator ties it together: the prompt names it, the request
 * joins with it and the parser splits on it. Failures return the given segments, except a spent
 * quota, which is thrown so that the session translator can stop asking.
 */
import { getExtraAiModel, isExtraAiDisabledError } from '#main/models/extra-ai.ts';
import { isExpectedAiUserActionError, isQuotaExceededError } from '#main/models/failures/ai-error.ts';
import { getOrvoRequestOptions, type QuotaHandling } from '#main/models/request-options.ts';
import { captureErrorOncePerWindow } from '#main/telemetry/error-reports.ts';
import { recognitionLanguageName } from '#shared/texts/language-name.ts';
import type { TranscriptSegment } from '#shared/transcript/entry.ts';

/** Translates the sentences of a transcript, all in one request, and gives each segment its own translation. */

/** A line that models copy as it is. */
const SENTENCE_SEPARATOR = '<<<SENTENCE>>>';
/**
 * One limit for the whole batch: an answer cut off here has fewer pieces, and the last segments go
 * without a translation.
 */
const MAX_OUTPUT_TOKENS = 20_000;

type PromptLanguage = 'ko' | 'en' | 'de';

/**
 * The rules are the same in each language. All insert the shared constant, since an answer with
 * another separator couldn't be split.
 */
const PROMPTS: Record<PromptLanguage, (language: string) => string> = {
  ko: (language) => `당신은 전문 번역가입니다. 사용자가 제공한 문장들을 ${language}로 번역하세요.

중요한 규칙:
- 각 문장은 "${SENTENCE_SEPARATOR}"로 구분되어 있습니다
- 반드시 정확히 같은 개수의 문장을 출력해야 합니다
- 번역된 문장 사이마다 새 줄에 "${SENTENCE_SEPARATOR}"를 넣으세요
- 추가 설명 없이 번역된 문장만 출력하세요`,
  en: (
    language,
  ) => `You are a professional translator. Translate the sentences provided by the user into ${language}.

Important rules:
- Each sentence is separated by "${SENTENCE_SEPARATOR}"
- You MUST output the exact same number of sentences
- Put "${SENTENCE_SEPARATOR}" on a new line between each translated sentence
- Output only translated sentences without any additional explanation`,
  de: (
    language,
  ) => `Sie sind ein professioneller Übersetzer. Übersetzen Sie die vom Benutzer bereitgestellten Sätze ins ${language}.

Wichtige Regeln:
- Die Sätze sind durch "${SENTENCE_SEPARATOR}" getrennt
- Sie MÜSSEN genau dieselbe Anzahl von Sätzen ausgeben
- Setzen Sie "${SENTENCE_SEPARATOR}" in einer neuen Zeile zwischen die übersetzten Sätze
- Geben Sie nur die übersetzten Sätze ohne zusätzliche Erklärung aus`,
};

export function translationPrompt(targetLanguage: string): string {
  // Any other target gets the English prompt with the language's English name: 'fr' asks for a
  // translation "into French".
  const language: PromptLanguage = targetLanguage === 'ko' || targetLanguage === 'de' ? targetLanguage : 'en';
  return PROMPTS[language](recognitionLanguageName(targetLanguage, language));
}

/** Fails only on a spent quota; otherwise segments that can't be translated come back as they are. */
export async function translateSegments(
  segments: TranscriptSegment[],
  targetLanguage: string,
  noteId: string,
  { quotaHandling }: { quotaHandling?: QuotaHandling } = {},
): Promise<TranscriptSegment[]> {
  // Holds positions, not segments: with a blank second of four, this is [0, 2, 3].
  const translatable = [...(segments ?? []).keys()].filter((index) => segments[index]?.text.trim());
  if (translatable.length === 0) return segments;
  const sentences = translatable.map((index) => segments[index]?.text.trim());
  try {
    // Inside the try, so that a model that is switched off ends in the catch below and the
    // segments come back unchanged.
    const model = getExtraAiModel();
    const { generateText } = await import('ai');
    const { text } = await generateText({
      model,
      system: translationPrompt(targetLanguage),
      messages: [{ role: 'user', content: sentences.join(`\n${SENTENCE_SEPARATOR}\n`) }],
      maxOutputTokens: MAX_OUTPUT_TOKENS,
      ...getOrvoRequestOptions({ noteId, purpose: 'translate', quotaHandling }),
    });
    return parseAlignedTranslations(segments, text, translatable);
  } catch (error) {
    // Must be thrown before the fallback below, or createSessionTranslator would never learn that
    // the quota is spent.
    if (isQuotaExceededError(error)) throw error;
    if (!isExtraAiDisabledError(error) && !isExpectedAiUserActionError(error)) {
      console.error('[ExtraAI] Segment translation error:', error);
    }
    // The very array that was given, with earlier translations still in it; a success returns
    // copies.
    return segments;
  }
}

/** Models sometimes split or join sentences: the last segment takes what is over, and those left out get nothing. */
export function parseAlignedTranslations(
  originalSegments: readonly TranscriptSegment[],
  translatedText: string,
  translatableSegmentIndexes: readonly number[],
): TranscriptSegment[] {
  // Empty pieces are dropped, so a separator at the start or end of the answer doesn't count as a
  // sentence.
  const pieces = translatedText
    .split(SENTENCE_SEPARATOR)
    .map((piece) => piece.trim())
    .filter(Boolean);
  const wanted = translatableSegmentIndexes.length;
  // A wrong count is only reported; the pieces are still handed out in order below.
  if (pieces.length !== wanted) {
    console.warn(`[ExtraAI] Translation count mismatch: ${wanted} original, ${pieces.length} translated`);
    captureErrorOncePerWindow(
      'extraai:translation-count-mismatch',
      new Error('[ExtraAI] Translation count mismatch'),
      {
        operation: 'translate_segments',
        original_segment_count: wanted,
        translated_segment_count: pieces.length,
      },
    );
  }

  // Copies, because translations are set and deleted below and the caller's segments must not
  // change.
  const translated = originalSegments.map((segment) => ({ ...segment }));
  // `order` counts sentences and pieces, `index` is the place among all segments: for [0, 2, 3]
  // the second piece goes to segment 2. Blank segments aren't visited and keep what they had.
  for (const [order, index] of translatableSegmentIndexes.entries()) {
    const segment = translated[index];
    if (!segment) continue;
    // With three wanted and pieces a, b, c, d, the last segment gets "c d". With only one piece
    // the slice is empty and gives no text.
    const text = order === wanted - 1 ? pieces.slice(order).join(' ') : pieces[order];
    // Without a piece an old translation is removed, so that it doesn't pass for a new one.
    if (text) segment.translatedText = text;
    else delete segment.translatedText;
  }
  return translated;
}

/** For one live recording: once the quota is spent, the model isn't asked again. */
export function createSessionTranslator(
  translate: typeof translateSegments = translateSegments,
): (segments: TranscriptSegment[], targetLanguage: string, noteId: string) => Promise<TranscriptSegment[]> {
  // Lives as long as the returned function, so each recording needs a translator of its own to
  // start afresh.
  let isQuotaSpent = false;
  return async (segments, targetLanguage, noteId) => {
    // Read before the request: batches already under way when the quota runs out may still reach
    // the model.
    if (isQuotaSpent) return segments;
    try {
      return await translate(segments, targetLanguage, noteId, { quotaHandling: 'notice' });
    } catch (error) {
      // Other errors are passed on and leave the flag alone, so the next batch asks again.
      if (!isQuotaExceededError(error)) throw error;
      isQuotaSpent = true;
      return segments;
    }
  };
}
