/**
 * The language model for small tasks beside the main work: translations, titles. No model is connected yet, which
 * callers see as the user's choice to have none.
 */

export type QuotaHandling = 'dialog' | 'notice' | 'silent';

export interface OrvoRequestContext {
  noteId?: string;
  purpose?: string;
  /** How a spent quota is announced. */
  quotaHandling?: QuotaHandling;
}

export type ProviderOptions = Record<string, Record<string, unknown>>;

/** To be spread into a call of a model. */
export function getOrvoRequestOptions(context: OrvoRequestContext): { providerOptions?: ProviderOptions } {
  const { noteId, purpose, quotaHandling } = context;
  const providerOptions: ProviderOptions = {
    ...((noteId || purpose) && { orvo: { metadata: { purpose, noteId } } }),
    ...(quotaHandling && { orvoClient: { quotaHandling } }),
  };
  return Object.keys(providerOptions).length > 0 ? { providerOptions } : {};
}

export interface TextRequest {
  system: string;
  messages: { role: 'user'; content: string }[];
  maxOutputTokens: number;
  providerOptions?: ProviderOptions;
}

export interface ExtraAiModel {
  generateText(request: TextRequest): Promise<string>;
}

class ExtraAiDisabledError extends Error {
  override readonly name = 'ExtraAiDisabledError';
}

export function isExtraAiDisabledError(error: unknown): boolean {
  return error instanceof ExtraAiDisabledError;
}

export function isQuotaExceededError(error: unknown): boolean {
  return (error as { code?: unknown } | null)?.code === 'RATE_LIMIT_EXCEEDED';
}

/** Failures that the user can mend, such as by signing in. */
export function isExpectedAiUserActionError(error: unknown): boolean {
  return (error as { code?: unknown } | null)?.code === 'LOGIN_REQUIRED' || isQuotaExceededError(error);
}

export async function getExtraAiModel(): Promise<ExtraAiModel> {
  throw new ExtraAiDisabledError('No language model is available');
}
