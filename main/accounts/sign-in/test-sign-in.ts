import { createSecrets } from '#platform/secrets/key-file.ts';
import type { Cloud } from '#tests/services/cloud.ts';
import { AccountAuthServices, type AuthService, setAccountAuthServices } from './auth-service.ts';

/** For tests that are about something else: from now on this user is signed in, and on screen. */
export function signInForTest(cloud: Cloud, folder: string, email = 'ann@example.com'): AuthService {
  const accounts = new AccountAuthServices(cloud.url, () => {}, { folder, secrets: createSecrets(folder) });
  setAccountAuthServices(accounts);
  const { session, user } = cloud.accounts.signIn(email);
  const { access_token: accessToken, refresh_token: refreshToken, expires_at: expiresAt } = session;
  accounts.acceptLogin(user, { accessToken, refreshToken, expiresAt, email });
  return accounts.get(user.id);
}
