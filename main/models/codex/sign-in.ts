import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import path from 'node:path';

/** The user's own ChatGPT subscription, as `codex login` leaves it. */
export interface CodexApiAuth {
  accessToken: string;
  accountId: string | null;
}

export const CODEX_LOGIN_REQUIRED_MESSAGE =
  'ChatGPT transcription requires a ChatGPT subscription login. Run `codex login` and choose ChatGPT.';

const ACCOUNT_CLAIM = 'https://api.openai.com/auth';

export function getUserAuthPath(): string {
  return path.join(homedir(), '.codex', 'auth.json');
}

export function readCodexApiAuth(): CodexApiAuth {
  const { access_token: accessToken, account_id: accountId } = readTokens();
  if (typeof accessToken !== 'string' || accessToken === '') throw new Error(CODEX_LOGIN_REQUIRED_MESSAGE);
  return { accessToken, accountId: textOrNull(accountId) ?? accountIdFromJwt(accessToken) };
}

export function hasCodexApiAuth(): boolean {
  try {
    readCodexApiAuth();
    return true;
  } catch {
    return false;
  }
}

function readTokens(): Record<string, unknown> {
  try {
    return JSON.parse(readFileSync(getUserAuthPath(), 'utf8')).tokens ?? {};
  } catch (cause) {
    throw new Error(CODEX_LOGIN_REQUIRED_MESSAGE, { cause });
  }
}

/** Null for whatever is no such token. */
export function accountIdFromJwt(token: string): string | null {
  try {
    const payload = JSON.parse(Buffer.from(token.split('.')[1] ?? '', 'base64url').toString());
    const claim = payload[ACCOUNT_CLAIM];
    return textOrNull(claim?.chatgpt_account_id) ?? textOrNull(claim?.account_id);
  } catch {
    return null;
  }
}

const textOrNull = (value: unknown) => (typeof value === 'string' && value !== '' ? value : null);
