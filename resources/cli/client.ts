/** The variables that agents set for the commands that they run. */
const SIGNS: readonly [variable: RegExp, client: string][] = [
  [/^CLAUDECODE$/, 'claude-code'],
  [/^CODEX_(?!HOME$)/, 'codex'],
  [/^CURSOR_(AGENT|TRACE_ID)$/, 'cursor'],
  [/^ANTIGRAVITY_/, 'antigravity'],
];

/** Which agent has started this command. */
export function findClient(environment: NodeJS.ProcessEnv = process.env): string {
  const names = Object.keys(environment);
  return SIGNS.find(([variable]) => names.some((name) => variable.test(name)))?.[1] ?? 'terminal';
}
