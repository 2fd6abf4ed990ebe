/**
 * Keeps the last sign-in address in local storage; blank input never replaces it.
 */
const KEY = 'last-sign-in-email';

export const readLastEmail = () => localStorage.getItem(KEY) ?? '';

export function rememberLastEmail(email: string): void {
  const trimmed = email.trim();
  if (trimmed) localStorage.setItem(KEY, trimmed);
}
