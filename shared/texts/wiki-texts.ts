/** Whether Codex, which builds the wiki, can be used. */
export type CodexConnection = 'not-installed' | 'signed-out' | 'disabled' | 'connected';

/** The texts of the card that tells about it, as keys of the `wiki` texts. */
export const CODEX_STATUS_KEYS: Readonly<Record<CodexConnection, { title: string; description?: string }>> = {
  'not-installed': { title: 'codexUnavailable', description: 'installCodex' },
  'signed-out': { title: 'loginRequired', description: 'loginInstructions' },
  disabled: { title: 'codexDisabled' },
  connected: { title: 'codexReady', description: 'accountWarning' },
};

export type WikiFailureReason = 'usageLimit' | 'signIn' | 'noModel' | 'network' | 'diskFull';

const FAILURE_PATTERNS: readonly [WikiFailureReason, RegExp][] = [
  ['usageLimit', /usage limit|rate.?limit|too many requests|quota/i],
  ['signIn', /subscription login|unauthorized|not logged in|sign(ed)? in again|session expired/i],
  ['noModel', /no wiki model selected/i],
  [
    'network',
    /network|fetch failed|cannot connect|connection (refused|reset|closed)|offline|stream disconnected/i,
  ],
  ['diskFull', /ENOSPC|EDQUOT|no space left/i],
];

/** Why a note could not be taken into the wiki, when it is something that the user can put right. */
export function getActionableFailureReason(error: string): WikiFailureReason | undefined {
  return FAILURE_PATTERNS.find(([, pattern]) => pattern.test(error))?.[0];
}

/** The reasons behind several failures, most frequent first. Their texts are `failureReason.<reason>`. */
export function getActionableFailureReasons(failures: readonly { error: string }[]): WikiFailureReason[] {
  const counts = new Map<WikiFailureReason, number>();
  for (const { error } of failures) {
    const reason = getActionableFailureReason(error);
    if (reason) counts.set(reason, (counts.get(reason) ?? 0) + 1);
  }
  return [...counts].sort(([, a], [, b]) => b - a).map(([reason]) => reason);
}
