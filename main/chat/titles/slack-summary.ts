/*
 * Has a model turn notes into a short message for Slack. `buildSlackSummaryPrompt` puts the notes
 * and, if one is given, the language into the prompts without calling anything, so it can be used
 * by itself; `generateSlackSummary` sends them and tidies the answer. Most failures end as null,
 * and two kinds are passed on to the caller.
 */
import { getExtraAiModel, isExtraAiDisabledError } from '#main/models/extra-ai.ts';
import { isQuotaExceededError } from '#main/models/failures/ai-error.ts';
import { getOrvoRequestOptions, type QuotaHandling } from '#main/models/request-options.ts';

const SYSTEM_PROMPT = `You write the message with which somebody shares their notes of a meeting or lecture in Slack. Colleagues read it between other messages: in ten seconds they have to know what it was about, what was decided and what they have to do.

- Begin with one sentence on what it was about.
- Then up to five short points, each on a line of its own that begins with "• ": decisions first, then next steps with who does them and until when, then what else matters.
- Only what the notes say. No greeting, no heading, no closing words.
- Plain text with *bold* for a few decisive words. No Markdown headings, no links that aren't in the notes.`;

const USER_PROMPT = `Write the Slack message for these notes.

<notes>
{{source}}
</notes>`;

/**
 * The language is named in the system prompt and again after the notes, so that it is also the
 * last thing read when the notes are long and in another language.
 */
const LANGUAGE_SYSTEM_SUFFIX = (language: string) => `\n\nWrite the whole message in ${language}.`;
const LANGUAGE_USER_SUFFIX = (language: string) => `\n\nThe message (in ${language}):`;

export interface SlackSummaryOptions {
  noteId?: string | undefined;
  /** Its name; without one the notes decide. */
  outputLanguage?: string | undefined;
  quotaHandling?: QuotaHandling | undefined;
}

export function buildSlackSummaryPrompt(
  sourceText: string,
  { outputLanguage = '' }: Pick<SlackSummaryOptions, 'outputLanguage'>,
): { system: string; user: string } {
  // Spaces alone count as no language, and both suffixes are left out then.
  const language = outputLanguage.trim();
  // A function puts the notes in as they are. Given as a string, a `$&` in them would be replaced
  // by `{{source}}`.
  const user = USER_PROMPT.replace('{{source}}', () => sourceText);
  if (!language) return { system: SYSTEM_PROMPT, user };
  return {
    system: SYSTEM_PROMPT + LANGUAGE_SYSTEM_SUFFIX(language),
    user: user + LANGUAGE_USER_SUFFIX(language),
  };
}

/** Null when there is none. Fails only on what the user is told of: a spent quota, small tasks turned off. */
export async function generateSlackSummary(
  sourceText: string,
  { noteId, outputLanguage, quotaHandling = 'dialog' }: SlackSummaryOptions = {},
): Promise<string | null> {
  try {
    const { system, user } = buildSlackSummaryPrompt(sourceText, { outputLanguage });
    const { generateText } = await import('ai');
    const { text } = await generateText({
      model: getExtraAiModel(),
      system,
      prompt: user,
      ...getOrvoRequestOptions({
        noteId,
        purpose: 'slack_summary',
        quotaHandling,
        v2Group: 'extra_ai',
        v2OnlyPurpose: true,
      }),
    });
    // An answer of nothing but white space counts as none.
    return text.trim() || null;
  } catch (error) {
    if (isExtraAiDisabledError(error) || isQuotaExceededError(error)) throw error;
    console.error('[ExtraAI] Slack summary generation failed:', error);
    return null;
  }
}
