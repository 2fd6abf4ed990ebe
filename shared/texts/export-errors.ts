/** Failures of an export that the user can do something about. Their texts are `error.<code>` of the service. */
const TOLD_CODES = {
  notion: [
    'not_connected',
    'not_authenticated',
    'invalid_request',
    'rate_limited',
    'no_content',
    'note_not_found',
    'network_error',
  ],
  hubspot: ['not_connected', 'not_authenticated', 'rate_limited', 'note_not_found', 'network_error'],
} as const;

/** Why a note didn't get there, as a key of the service's own texts. */
export function exportErrorKey(service: keyof typeof TOLD_CODES, code: string | undefined): string {
  const told = TOLD_CODES[service].find((known) => known === code);
  return `error.${told ?? 'generic'}`;
}
