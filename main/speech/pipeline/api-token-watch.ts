import type { AuthService } from '#main/accounts/sign-in/auth-service.ts';
import type { SpeechPipeline } from '#platform/speech/speech.ts';
import { API_TOKEN_CHECK_MS } from '../constants.ts';
import {
  resolveTranscriptionApiAuthToken,
  type TokenRefresh,
  type TranscriptionApiTarget,
} from '../transcription-mode.ts';

/**
 * Keeps the token fresh that a loaded pipeline shows to the account's cloud: a lecture lasts longer than a token.
 */
export class ApiTokenWatch {
  readonly #getPipeline: () => SpeechPipeline | null;
  #account: AuthService | null = null;
  #token: string | null = null;
  #timer: NodeJS.Timeout | undefined;

  constructor(getPipeline: () => SpeechPipeline | null) {
    this.#getPipeline = getPipeline;
  }

  /** Follows the account whose token a load has brought, if it is one's. */
  follow(account: AuthService | null, target: TranscriptionApiTarget | null): void {
    this.stop();
    if (!account || !target) return;
    this.#account = account;
    this.#token = target.authToken;
    this.#timer = setInterval(() => void this.sync(account), API_TOKEN_CHECK_MS).unref();
  }

  stop(): void {
    clearInterval(this.#timer);
    this.#account = null;
  }

  /** The cloud's clock counts, not this machine's. */
  async replaceRefused(): Promise<void> {
    if (this.#account) await this.sync(this.#account, 'always');
  }

  /** Never fails: the pipeline keeps the token that it has. */
  async sync(account: AuthService, refresh: TokenRefresh = 'ifExpiring'): Promise<void> {
    const pipeline = this.#getPipeline();
    if (!pipeline || this.#account !== account) return;
    try {
      if (!account.getSession()) {
        this.stop();
        return;
      }
      const token = await resolveTranscriptionApiAuthToken(account, refresh);
      const isCurrent = this.#getPipeline() === pipeline && this.#account === account;
      if (!isCurrent || token === this.#token) return;
      pipeline.setApiAuthToken(token);
      this.#token = token;
    } catch (error) {
      console.error('[PipelineService] Cloud token refresh failed:', (error as Error).message);
    }
  }
}
