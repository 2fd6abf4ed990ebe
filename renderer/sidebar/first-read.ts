import { api } from '#bridge/client/window.ts';
import type { SidebarTree } from '#shared/notes/folder.ts';
import type { AccountId } from '../shell/navigation/location.ts';

/**
 * The device's own notes are shown first in any case. Asked for while the page still starts, they come with the first
 * frame instead of in a second one.
 */
let asked: Promise<SidebarTree> | undefined = api.forAccount(null).sidebar.getTree();
let answer: SidebarTree | undefined;
asked.then(
  (tree) => {
    if (asked) answer = tree;
  },
  // A failure is for whoever takes the promise.
  () => {},
);

function forget(): void {
  asked = undefined;
  answer = undefined;
}

// Nobody else follows the changes yet: after one the answer may be old.
const stopWatching = api.desktopSync.onStoreChanged(forget);

/** The notes, when they are there already. Whoever draws them takes the read too. */
export function peekFirstRead(accountId: AccountId): SidebarTree | undefined {
  return accountId === null ? answer : undefined;
}

/** The read that is on its way already, for the first who asks. */
export function takeFirstRead(accountId: AccountId): Promise<SidebarTree> | undefined {
  const taken = accountId === null ? asked : undefined;
  stopWatching();
  forget();
  return taken;
}
