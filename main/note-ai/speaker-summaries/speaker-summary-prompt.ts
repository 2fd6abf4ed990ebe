/*
 * Puts together the request that has a model note each speaker's contributions as JSON keyed by
 * speaker id. The rules and the shape of the answer are fixed; what differs by recording, namely
 * language, ids and transcript, goes into the user text, its parts set apart by blank lines.
 */
import type { ModelPrompt } from '../summaries/summary-prompt.ts';

/** Screens show them beside each speaker's share of the talk. */
export const MAX_BULLETS_PER_SPEAKER = 5;

const SYSTEM_PROMPT = `You read the transcript of a recording and note for each speaker what they contributed.

**RULES:**
1. Write 1 to ${MAX_BULLETS_PER_SPEAKER} bullet points for each speaker, the most important first; fewer for somebody who said little.
2. Each point is one short sentence or phrase about a position, a fact, a decision, a question or a task of that speaker. Don't begin it with the speaker's name.
3. Use only what the transcript supports. It comes from speech recognition: look past errors, filler and small talk.
4. Leave out a speaker who said nothing of substance.

**OUTPUT:**
Answer with one JSON object and nothing else. Its keys are the speaker ids exactly as they are listed, its values are lists of texts:
{"SPEAKER_00": ["…", "…"], "SPEAKER_01": ["…"]}`;

export function buildSpeakerSummaryPrompt(
  transcriptText: string,
  speakerIds: readonly string[],
  outputLanguage: string | undefined,
): ModelPrompt {
  // Trimming comes before the fallback, so undefined, '' and '  ' all end as the transcript's own
  // language, while ' German ' becomes 'German'.
  const language = outputLanguage?.trim() || 'the predominant language of the transcript';
  return {
    system: SYSTEM_PROMPT,
    user: [
      `Write the points in ${language}.`,
      `Speaker ids: ${speakerIds.join(', ')}`,
      `**TRANSCRIPT:**\n${transcriptText}`,
    ].join('\n\n'),
  };
}
