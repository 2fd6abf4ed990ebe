/*
 * Ties the wiki into the program: its settings, its operations, its background services and what
 * has to happen when an account is left or removed. Opening it connects the skill and the chat
 * answers, and lets changes to a wiki end the conversations that have read the older pages. The
 * services begin later, each at its named moment.
 */
import { currentAccountId } from '#main/accounts/current-account.ts';
import { connectWikiChats } from '#main/chat/routes/wiki-route.ts';
import type { Room } from '#main/foundation/room.ts';
import { connectWikiSkill } from '#main/models/codex/home.ts';
import { readWikiSkill } from './agent/skill.ts';
import { endAllBuilds, endBuild, removeBuildOf, resumeLeftWikiBuild, wikiBuilds } from './builds/builds.ts';
import { takeOverSharedWiki } from './builds/shared-build.ts';
import { setupWikiHandlers, tellWikiTree } from './operations.ts';
import { answerFromWiki } from './questions/chat-answers.ts';
import { forgetConversations, forgetLeftThreads, WIKI_THREADS } from './questions/conversations.ts';
import { endQuestions } from './questions/questions.ts';
import { WIKI_SETTINGS } from './settings.ts';
import { keepWikiCurrent } from './upkeep/auto-build.ts';
import { PageWatcher } from './upkeep/page-watcher.ts';

export const wiki: Room = {
  name: 'wiki',
  settings: [WIKI_SETTINGS, WIKI_THREADS],
  open({ program }) {
    connectWikiSkill(readWikiSkill(program.paths.resources));
    wikiBuilds.on('changed', ({ accountId }) => forgetConversations(accountId));
    connectWikiChats(answerFromWiki);
  },
  operations: setupWikiHandlers,
  services: [
    { name: 'wikiThreads', moment: 'whenIdle', start: forgetLeftThreads },
    {
      name: 'wikiWatcher',
      moment: 'withWindow',
      start({ accounts, shutdown }) {
        // The account is asked for at each telling, not once at the start, since another may be on
        // screen by then.
        const watcher = new PageWatcher(accounts, (tree) => tellWikiTree(currentAccountId(), tree));
        shutdown.add('wikiWatcher', () => watcher.stop());
      },
    },
    {
      name: 'wikiAutoIngestion',
      moment: 'whenIdle',
      // `keepWikiCurrent` returns the function that clears its timer, and that is what runs at
      // shutdown.
      start: ({ accounts, shutdown }) => shutdown.add('wikiAutoIngestion', keepWikiCurrent(accounts)),
    },
  ],
  finishLeftWork: [takeOverSharedWiki, resumeLeftWikiBuild],
  // `endQuestions` only signals its turn to stop and returns nothing, so this doesn't wait for
  // that turn to wind up.
  endLongWork: (accountId) => Promise.all([endBuild(accountId), endQuestions(accountId)]),
  cleanUps: { wikiIngestion: endAllBuilds },
  removeAccountData: removeBuildOf,
};
