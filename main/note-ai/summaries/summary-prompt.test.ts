/*
 * Checks the user and system prompts that buildSummaryPrompt makes from an empty, a partly blank
 * and a custom configuration. The source text holds "$&" and "{{source}}" on purpose: both must
 * arrive unchanged, though a replacement string would expand the first.
 */
import { expect, test } from 'vitest';
import { buildSummaryPrompt } from './summary-prompt.ts';

// Each row holds the configuration, then the patterns for the user and the system prompt. The
// blank customPrompt must fall back to the usual prompt.
test.each([
  [
    {},
    /Content to summarize:\n\$& {{source}}$/,
    /summarization assistant[\s\S]*in the predominant language of/,
  ],
  [
    { customPrompt: ' ', additionalInstruction: ' short ', keywords: ' Calvin ', outputLanguage: '한국어' },
    /{{source}}\n\n\*\*ADDITIONAL INSTRUCTIONS:\*\*\n- short\n\n\*\*TERMINOLOGY:\*\*\n.*source: Calvin$/,
    /Write the summary in 한국어\./,
  ],
  [
    { customPrompt: ' A table ', additionalInstruction: 'short', keywords: 'Calvin', detailed: true },
    /^A table\n\n\*\*CONTENT:\*\*\n\$& {{source}}\n\n\*\*TERMINOLOGY:\*\*\n/,
    /expert editor[\s\S]*\*\*DETAILED MODE:\*\*[\s\S]*\*\*OUTPUT LANGUAGE:\*\*/,
  ],
])('the prompt for %j', (config, user, system) => {
  const prompt = buildSummaryPrompt('$& {{source}}', config);
  expect(prompt.user).toMatch(user);
  expect(prompt.system).toMatch(system);
});
