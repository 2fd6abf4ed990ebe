import { isExpectedAiUserActionError, OrvoAIError } from '#main/models/failures/ai-error.ts';

/** Why an answer failed, for `answerErrorText`. Windows deal with some failures by their code, and a stream carries only a text. */
export function chatErrorText(error: unknown): string {
  if (error instanceof OrvoAIError && isExpectedAiUserActionError(error)) return error.code;
  const text = error instanceof Error ? error.message : String(error ?? '');
  return text || 'Chat stream failed';
}
