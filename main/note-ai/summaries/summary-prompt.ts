import {
  CUSTOM_SYSTEM_PROMPT,
  DEFAULT_SYSTEM_PROMPT,
  DEFAULT_USER_PROMPT,
  DETAILED_MODE_SYSTEM_SUFFIX,
  SOURCE_PLACEHOLDER,
} from './fixed-prompts.ts';

export interface ModelPrompt {
  system: string;
  user: string;
}

export interface SummaryPromptConfig {
  /** Takes the place of the usual prompt. */
  customPrompt?: string | undefined;
  /** Beside the usual prompt only. */
  additionalInstruction?: string | undefined;
  /** The name of a language; without one the summary is in that of its source. */
  outputLanguage?: string | undefined;
  /** Terms to be spelled as they are here. */
  keywords?: string | undefined;
  detailed?: boolean | undefined;
}

export function buildSummaryPrompt(sourceText: string, config: SummaryPromptConfig): ModelPrompt {
  const customPrompt = config.customPrompt?.trim();
  const instruction = config.additionalInstruction?.trim();
  const keywords = config.keywords?.trim();
  const user = customPrompt
    ? [`${customPrompt}\n\n**CONTENT:**\n${sourceText}`]
    : // A function: in a text, "$&" and the like would mean something.
      [DEFAULT_USER_PROMPT.replace(SOURCE_PLACEHOLDER, () => sourceText)];
  if (!customPrompt && instruction) user.push(`**ADDITIONAL INSTRUCTIONS:**\n- ${instruction}`);
  if (keywords) {
    user.push(
      `**TERMINOLOGY:**\nUse these exact terms and spellings when they appear in the source: ${keywords}`,
    );
  }
  const system = customPrompt ? CUSTOM_SYSTEM_PROMPT : DEFAULT_SYSTEM_PROMPT;
  const detail = config.detailed ? DETAILED_MODE_SYSTEM_SUFFIX : '';
  return { system: system + detail + languageSuffix(config.outputLanguage), user: user.join('\n\n') };
}

function languageSuffix(outputLanguage: string | undefined): string {
  const language = outputLanguage?.trim() || 'the predominant language of the source content';
  return `

**OUTPUT LANGUAGE:**
- Write the summary in ${language}.
- Use that language for the title, the headings, the labels and the body.
- Keep proper nouns, technical terms and direct quotes in their original language where appropriate.`;
}
