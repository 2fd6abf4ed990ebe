/** What agents read about Orvo, and the rules that let them run its command without asking. */

/** Whatever carries it is Orvo's own to change and to remove. */
export const MARKER = 'Written by Orvo';

export const SKILL_ALLOW_RULE = 'Skill(orvo)';

/** As it is typed into a shell. */
const commandText = (cliPath: string) =>
  /^[\w@%+=:,./-]+$/.test(cliPath) ? cliPath : `"${cliPath.replace(/["\\$`]/g, '\\$&')}"`;

/**
 * Only the end of the path counts, so rules for `/a/cli/orvo` and `/b/cli/orvo` are both known as
 * Orvo's, and one from an earlier folder can be replaced.
 */
const OWN_PATH = /[\\/]cli[\\/]orvo(?:\.exe)?"?/.source;
const OWN_COMMAND_RULE = new RegExp(`^Bash\\(.*${OWN_PATH}:\\*\\)$`);
const OWN_CURSOR_RULE = new RegExp(`^Shell\\(.*${OWN_PATH}\\)$`);

/**
 * `/opt/orvo/cli/orvo` stays bare, giving `Bash(/opt/orvo/cli/orvo:*)`; a path with a space is put
 * in double quotes.
 */
export const claudeAllowRule = (cliPath: string) => `Bash(${commandText(cliPath)}:*)`;
export const isOwnCommandRule = (rule: unknown) => typeof rule === 'string' && OWN_COMMAND_RULE.test(rule);

/**
 * Takes the path as it is, without shell quotes, unlike the rule for Claude.
 */
export const cursorAllowRule = (cliPath: string) => `Shell(${cliPath})`;
export const isOwnCursorRule = (rule: unknown) => typeof rule === 'string' && OWN_CURSOR_RULE.test(rule);

/**
 * `JSON.stringify` adds the quotes and escapes backslashes and quotes in the path, so it stays one
 * string in the rule.
 */
export const codexRuleText = (cliPath: string) =>
  `# ${MARKER}, which updates or removes this file.
prefix_rule(pattern = [${JSON.stringify(cliPath)}], decision = "allow")
`;

/**
 * The marker must stay in this text: without it, a later sync would take the file for somebody
 * else's.
 */
export function skillText(cliPath: string): string {
  const run = commandText(cliPath);
  return `---
name: orvo
description: Read and change the user's Orvo notes (recorded lectures and meetings, transcripts, summaries) and build from them, such as subtitles (SRT/VTT), Notion exports and edits across notes. Use when the user mentions Orvo or their notes, lectures, meetings or transcripts.
allowed-tools:
  - ${claudeAllowRule(cliPath)}
---

<!-- ${MARKER}, which updates or removes this file. -->

Orvo's command is \`${run}\`. Start with \`${run} guide\`: it explains the data, the rules for changing it, and recipes. Run it as a command on its own, never piped, redirected or chained: only that is allowed to reach Orvo (\`--args <file>\` and \`--out <file>\` handle files). If the command is missing, Orvo was removed from this computer: say so and go on without Orvo.
`;
}
