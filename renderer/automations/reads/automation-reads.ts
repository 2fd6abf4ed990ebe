import type { Query } from '@tanstack/react-query';
import { api } from '#bridge/client/window.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { accountRead, changeAnswer, reads } from '#renderer/foundation/reads/reads.ts';
import { needsConnection } from '#shared/automations/runs.ts';

/** Automations lie in the settings: no table tells of their changes, but events of their own do. */

const AUTOMATIONS = 'automations';
const SERVICES = 'automation services';

export const automationsRead = (accountId: AccountId) =>
  accountRead(accountId, {
    key: [AUTOMATIONS],
    tables: [],
    read: ({ automations }) => automations.list(),
    failure: 'Failed to read the automations:',
  });

/** The latest first. */
export const runsRead = (accountId: AccountId) =>
  accountRead(accountId, {
    key: [AUTOMATIONS, 'runs'],
    tables: [],
    read: ({ automations }) => automations.listRuns(),
    failure: 'Failed to read the runs of automations:',
  });

/** The conversations in which automations are made. */
export const builderChatsRead = (accountId: AccountId) =>
  accountRead(accountId, {
    key: [AUTOMATIONS, 'chats'],
    tables: [],
    read: ({ automations }) => automations.listBuilderDrafts(),
    failure: 'Failed to read the chats about automations:',
  });

/** Those that cover a note. Its team space may move, or be left. */
export const coveringRead = (accountId: AccountId, noteId: string) =>
  accountRead(accountId, {
    key: [AUTOMATIONS, 'note', noteId],
    tables: ['lecture_notes', 'channels'],
    noteId,
    read: ({ automations }) => automations.forNote(noteId),
    failure: "Failed to read a note's automations:",
  });

/** Asked anew by each screen: nobody tells when a service throws Orvo out. */
export const connectedServicesRead = (accountId: AccountId) => ({
  ...accountRead(accountId, {
    key: [SERVICES],
    tables: [],
    read: ({ automations }) => automations.connectedServices(),
    failure: 'Failed to ask which services are connected:',
  }),
  staleTime: 0,
});

const readAgain = async (name: string, accountId?: string | null) => {
  const filters = {
    predicate: ({ queryKey, meta }: Query) =>
      queryKey[1] === name && (accountId === undefined || meta?.accountId === accountId),
  };
  // What is on its way may be from before the change.
  await reads.cancelQueries(filters);
  await reads.invalidateQueries(filters);
};

api.automations.onChanged(({ accountId }) => void readAgain(AUTOMATIONS, accountId));
api.automations.onRunChanged((run) => {
  if (needsConnection(run)) askForServices();
  const read = runsRead(run.accountId);
  if (reads.getQueryData(read.queryKey) === undefined) void readAgain(AUTOMATIONS, run.accountId);
  else changeAnswer(read, (runs) => [run, ...runs.filter(({ id }) => id !== run.id)]);
});

/** Services are connected in the browser, in the settings, or by a program: whoever comes back may have done so. */
const askForServices = () => void readAgain(SERVICES);
api.mcp.onStateChanged(askForServices);
api.slack.onConnectResult(askForServices);
window.addEventListener('focus', askForServices);
