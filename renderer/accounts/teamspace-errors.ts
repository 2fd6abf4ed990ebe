import { showErrorToast } from '#renderer/kit/toast.tsx';
import { teamspaceErrorText } from '#shared/accounts/space-errors.ts';
import type { TextLookup } from '#shared/texts/text-lookup.ts';

/** Says why a team space or its folders stayed as they were; `t` looks up texts of the sidebar. */
export function teamspaceErrorToast(t: TextLookup, error: unknown): void {
  console.error('Failed to change a team space or folder:', error);
  showErrorToast(teamspaceErrorText(error instanceof Error ? error.message : String(error), t));
}
