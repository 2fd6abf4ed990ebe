import { isExpectedAiUserActionError, OrvoAIError } from '#main/models/failures/ai-error.ts';
import { type FailureDetails, failureDetails } from '#shared/coded-error.ts';

/** Why an answer failed. Where the user has to do something first, the text is the code, too: the chat shows no message then. */
export function answerFailure(error: unknown): FailureDetails {
  const failure = failureDetails(error, 'Chat stream failed');
  const isUserAction = error instanceof OrvoAIError && isExpectedAiUserActionError(error);
  return isUserAction ? { ...failure, error: error.code } : failure;
}
