/*
 * Connects the chat to the life of the app: its settings, operations and tools, and what has to
 * stop or be forgotten when work ends or an account's data is removed. Modules for the tools and
 * the key store are imported when first needed, not at start.
 */
import type { Core, Room } from '#main/foundation/room.ts';
import type { Marketplaces } from './marketplace/marketplace-tools.ts';
import { setupChatHandlers, setupChatToolHandlers } from './operations.ts';
import { CLI_TOOLS } from './programs/allowed-programs.ts';
import {
  CODEX_THREADS,
  forgetCodexThreadsOfAccount,
  forgetCodexThreadsOfDeletedChats,
} from './routes/codex-threads.ts';
import { addChatToolSource } from './tools/tool-source.ts';
import { endOpenAnswers } from './turns/open-answers.ts';
import { abortAllRequests, abortRequestsOfAccount } from './turns/requests.ts';
import { API_KEYS } from './web-apis/settings.ts';

export const chat = (marketplaces: Marketplaces): Room => ({
  name: 'chat',
  settings: [CODEX_THREADS, API_KEYS, CLI_TOOLS],
  operations(core) {
    setupChatHandlers();
    setupChatTools(core, marketplaces);
  },
  cleanUps: {
    // Requests are aborted, and that is awaited, before the open answers are ended.
    async chatStreams() {
      await abortAllRequests();
      endOpenAnswers();
    },
  },
  finishLeftWork: [forgetCodexThreadsOfDeletedChats],
  // The same order as for all streams, narrowed to one account.
  async endLongWork(accountId) {
    await abortRequestsOfAccount(accountId);
    endOpenAnswers(accountId);
  },
  removeAccountData: forgetCodexThreadsOfAccount,
});

function setupChatTools({ secrets }: Pick<Core, 'secrets'>, marketplaces: Marketplaces): void {
  // Each call creates a new store over the same `secrets`; only the module itself is cached by the
  // import.
  const keys = async () => (await import('./web-apis/key-store.ts')).createApiKeyStore(secrets);
  setupChatToolHandlers(keys);
  addChatToolSource({
    name: 'Orvo’s own tools',
    async open(context) {
      const { openOwnTools } = await import('./tools/own-tools.ts');
      return openOwnTools(context, { keys: await keys(), marketplaces });
    },
  });
}
