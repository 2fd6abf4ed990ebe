/*
 * Asks a language model for short points on each speaker of a transcript and stores them with it.
 * The speaker ids found in the entries go into the prompt and are later the only keys accepted
 * from the answer. Between request and storage, the answer is parsed as JSON and reduced to
 * trimmed strings. Failures become null on the way, except a spent quota, which is thrown unless
 * it is handled silently, and the outer function turns either into an error code.
 */
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { isQuotaExceededError } from '#main/models/failures/ai-error.ts';
import { orvoProvider } from '#main/models/provider.ts';
import { getOrvoRequestOptions, type QuotaHandling } from '#main/models/request-options.ts';
import { getExistingEntries, setSpeakerSummaries } from '#main/notes/transcripts/transcript-store.ts';
import type { SpeakerSummariesResult } from '#shared/notes/summary.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import { formatTranscriptEntriesForLLM } from '#shared/transcript/for-models.ts';
import type { SpeakerSummaries } from '#shared/transcript/speaker-settings.ts';
import { getTranscriptEntrySpeaker } from '#shared/transcript/speakers.ts';
import { getSummaryOutputLanguage, summaryModelId } from '../summaries/summary-choices.ts';
import { buildSpeakerSummaryPrompt, MAX_BULLETS_PER_SPEAKER } from './speaker-summary-prompt.ts';

/** A few points on what each speaker of a note said, kept beside its transcript. */

interface SpeakerSummaryOptions {
  noteId?: string;
  quotaHandling?: QuotaHandling | undefined;
  signal?: AbortSignal | undefined;
}

/** Never fails. */
export async function generateNoteSpeakerSummaries(
  noteId: string,
  options: Omit<SpeakerSummaryOptions, 'noteId'> = {},
): Promise<SpeakerSummariesResult> {
  try {
    const entries = await getExistingEntries(noteId);
    // Entries without a speaker are left out, and each id is kept once, in the order of its first
    // appearance. With none left, no request is made.
    const speakers = [...new Set(entries.map(getTranscriptEntrySpeaker).filter((id) => id !== undefined))];
    if (speakers.length === 0) return { success: false, error: 'no_diarized_transcript' };
    // By their ids, which the answer has to name, and not by the names that the user gave them.
    const text = formatTranscriptEntriesForLLM(entries);
    const summaries = await generateSpeakerSummaries(text, speakers, { ...options, noteId });
    // Returns before the store is touched, so summaries from an earlier run stay when a new one
    // fails.
    if (!summaries) return { success: false, error: 'generation_failed' };
    await setSpeakerSummaries(noteId, summaries);
    return { success: true, summaries };
  } catch (error) {
    // Thrown by generateSpeakerSummaries unless the handling is 'silent'; in that case a spent
    // quota gives null and is reported as 'generation_failed'.
    if (isQuotaExceededError(error)) return { success: false, error: 'quota_exceeded' };
    console.error('[SpeakerSummaries] Speaker summary generation failed:', error);
    return { success: false, error: 'generation_failed' };
  }
}

/** Null when there is no usable answer. Fails only on a spent quota that the user is told of. */
export async function generateSpeakerSummaries(
  transcriptText: string,
  speakerIds: readonly string[],
  { noteId, quotaHandling = 'dialog', signal }: SpeakerSummaryOptions = {},
): Promise<SpeakerSummaries | null> {
  try {
    const model = orvoProvider.languageModel(summaryModelId());
    const { system, user } = buildSpeakerSummaryPrompt(
      transcriptText,
      speakerIds,
      getSummaryOutputLanguage(),
    );
    // Loaded on the first request, so that importing this module doesn't load the library.
    const { generateText } = await import('ai');
    const { text } = await generateText({
      model,
      system,
      messages: [{ role: 'user', content: user }],
      ...(signal && { abortSignal: signal }),
      ...getOrvoRequestOptions({
        noteId,
        purpose: 'speaker_summary',
        maxMode: settingsStorage.get('aiSettings', 'settings.maxMode'),
        v2Group: 'general',
        v2OnlyPurpose: true,
        v2OnlyMaxMode: true,
        quotaHandling,
      }),
    });
    return parseSpeakerSummariesResponse(text, speakerIds);
  } catch (error) {
    // Comes first because an abort makes the request reject as well, and that should be neither
    // logged nor mistaken for a failure.
    if (signal?.aborted) return null;
    if (!isQuotaExceededError(error)) {
      console.error('[SpeakerSummaries] Speaker summary generation failed:', error);
      return null;
    }
    if (quotaHandling === 'silent') return null;
    throw error;
  }
}

export function parseSpeakerSummariesResponse(
  responseText: string,
  speakerIds: readonly string[],
): SpeakerSummaries | null {
  // Takes off a Markdown code fence, with or without 'json', so that only the object is left to
  // parse. The lookbehind lets a match start only at the beginning of a run of white space, which
  // spares a long run from being tried again at each of its characters.
  const json = responseText
    .trim()
    .replace(/^```(?:json)?\s*/, '')
    .replace(/(?<!\s)\s*```$/, '');
  let answer: unknown;
  try {
    answer = JSON.parse(json);
  } catch {
    return null;
  }
  // An array or null is valid JSON too, but has no speakers as keys.
  if (!isPlainObject(answer)) return null;
  const summaries: SpeakerSummaries = {};
  for (const speaker of speakerIds) {
    // A single string is treated as a list of one, and a missing speaker gives [undefined], which
    // the filter drops. Trimming comes before the check for empty strings, so ' ' goes as well,
    // and the cut comes last, so that dropped entries take up no places: ['one', ' two ', 3, ' ']
    // becomes ['one', 'two'].
    const points = [answer[speaker]]
      .flat()
      .filter((point) => typeof point === 'string')
      .map((point) => point.trim())
      .filter(Boolean)
      .slice(0, MAX_BULLETS_PER_SPEAKER);
    if (points.length > 0) summaries[speaker] = points;
  }
  // An empty object would pass for a success and be stored, so it is turned into null.
  return Object.keys(summaries).length > 0 ? summaries : null;
}
