/*
 * Connects the windows to the wiki: requests are passed on to the builds, pages and questions, and
 * events of the builds are passed back. Progress, activity and page trees are broadcast, but
 * dropped unless they concern the account on screen. What happens during a question goes to the
 * window that asked. `setupWikiHandlers` also subscribes to the builds, so a second call would
 * make them tell everything twice.
 */
import type { Sender } from '#bridge/server/caller.ts';
import { safeBroadcast, safeSend } from '#bridge/server/events.ts';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import { currentAccountId, selectedAccountId } from '#main/accounts/current-account.ts';
import type { WikiTreeNode } from '#shared/wiki/records.ts';
import {
  getWikiProgress,
  pauseWikiBuild,
  purgeWiki,
  resumeWikiBuild,
  startWikiBuild,
  wikiBuilds,
} from './builds/builds.ts';
import { getWikiTree, readWikiFile, saveKnownWikiFile } from './pages/wiki-files.ts';
import { forgetConversations } from './questions/conversations.ts';
import {
  archiveWikiAnswer,
  askWiki,
  cancelWikiTurn,
  lintWiki,
  type WikiAsker,
} from './questions/questions.ts';
import { getWikiStatus } from './status.ts';

export function setupWikiHandlers(): void {
  createDomainHandlers('wiki', {
    getTree: getWikiTree,
    readFile: (_caller, path) => readWikiFile(path),
    saveFile: (_caller, path, markdown, known) => saveKnownWikiFile(path, markdown, known),
    getProgress: getWikiProgress,
    // A missing `refresh` counts as false.
    getStatus: (_caller, refresh) => getWikiStatus(refresh === true),
    startIngestion: (_caller, choice) => startWikiBuild(choice),
    cancelIngestion: pauseWikiBuild,
    resumeIngestion: (_caller, choice) => resumeWikiBuild(choice),
    async purge() {
      // Taken before the first wait, so that the empty tree below is told for the account whose
      // wiki was purged, even if another one is selected meanwhile.
      const accountId = currentAccountId();
      // The running question and the remembered conversations go first, as both rest on pages that
      // are about to vanish.
      cancelWikiTurn();
      forgetConversations(accountId);
      const progress = await purgeWiki();
      tellWikiTree(accountId, []);
      return progress;
    },
    query: ({ sender }, question) => askWiki(question, askerOf(sender)),
    lint: ({ sender }) => lintWiki(askerOf(sender)),
    archiveAnswer: ({ sender }, question, answer) => archiveWikiAnswer(question, answer, askerOf(sender)),
    cancelQuery: cancelWikiTurn,
  });
  // The computer may have no watchers left that would tell of the new pages.
  wikiBuilds.on('changed', ({ accountId }) => {
    // The account is compared after the tree has been read: if the user switches during the read,
    // the tree is dropped instead of showing up under the wrong account.
    void getWikiTree().then((tree) => tellWikiTree(accountId, tree));
  });
  wikiBuilds.on('progress', (event) => {
    if (event.accountId === selectedAccountId()) safeBroadcast('wiki:progress', event);
  });
  wikiBuilds.on('activity', (event) => {
    if (event.accountId === selectedAccountId()) safeBroadcast('wiki:activity', event);
  });
}

const askerOf = (sender: Sender): WikiAsker => ({
  tell: (event) => void safeSend(sender, 'wiki:queryEvent', event),
});

/** Windows show the account on screen alone. */
export function tellWikiTree(accountId: string | null, tree: WikiTreeNode[]): void {
  // Null equals null here, so a tree without an account is shown while no account is selected.
  if (accountId === selectedAccountId()) safeBroadcast('wiki:treeChanged', { accountId, tree });
}
