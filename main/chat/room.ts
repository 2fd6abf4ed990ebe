import type { Room } from '#main/foundation/room.ts';
import { setupChatHandlers } from './operations.ts';
import { CODEX_THREADS, forgetCodexThreadsOfAccount } from './routes/codex-threads.ts';
import { abortAllRequests, abortRequestsOfAccount } from './turns/requests.ts';

export const chat: Room = {
  name: 'chat',
  settings: [CODEX_THREADS],
  operations: setupChatHandlers,
  cleanUps: { chatStreams: abortAllRequests },
  endLongWork: abortRequestsOfAccount,
  removeAccountData: forgetCodexThreadsOfAccount,
};
