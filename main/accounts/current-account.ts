import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { AuthService, getAccountAuthServices } from './sign-in/auth-service.ts';

/** Whose work is running: the account of the operation, else the one on screen. */

let unbound: AuthService | null = null;

/** Signs its requests; null on the signed-out device. */
export function currentAccount(): AuthService | null {
  unbound ??= new AuthService();
  return unbound.currentAccount();
}

export function currentAccountId(): string | null {
  const context = getAccountOperationContext();
  return context ? context.accountId : selectedAccountId();
}

/** The account whose notes are on screen; null shows those of the signed-out device. */
export function selectedAccountId(): string | null {
  return getAccountAuthServices()?.store.selectedUserId ?? null;
}
