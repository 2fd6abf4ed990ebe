/** Programs of other makers whose agents may use Orvo when the user allows them. */

export const AGENT_CHOICES = ['claude', 'codex', 'cursor', 'antigravity'] as const;
export type AgentChoice = (typeof AGENT_CHOICES)[number];

/** As their makers write them. */
export const AGENT_CHOICE_NAMES: Readonly<Record<AgentChoice, string>> = {
  claude: 'Claude',
  codex: 'Codex',
  cursor: 'Cursor',
  antigravity: 'Antigravity',
};

/** Each belongs to one choice: what the user allows is a maker, not a program. */
export const CHOICE_OF_APP = {
  'claude-code': 'claude',
  codex: 'codex',
  cursor: 'cursor',
  antigravity: 'antigravity',
  'claude-desktop': 'claude',
} as const satisfies Record<string, AgentChoice>;
export type AgentApp = keyof typeof CHOICE_OF_APP;

export const isAgentApp = (name: string): name is AgentApp => Object.hasOwn(CHOICE_OF_APP, name);
