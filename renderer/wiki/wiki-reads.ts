/*
 * Keeps the wiki's tree and build progress as cached queries, one of each per account. Answers
 * come in two ways, by a query when a component mounts and by events from the core, and both meet
 * under the same read.
 */
import { useQuery } from '@tanstack/react-query';
import { api } from '#bridge/client/window.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { accountRead, keepAnswer } from '#renderer/foundation/reads/reads.ts';
import type { WikiProgress, WikiTreeNode } from '#shared/wiki/records.ts';

/**
 * Used by the hook and the event alike; with differing keys, a pushed tree would not reach the
 * components.
 */
const treeRead = (accountId: AccountId) =>
  accountRead(accountId, { key: ['wiki tree'], tables: [], read: ({ wiki }) => wiki.getTree() });

const progressRead = (accountId: AccountId) =>
  accountRead(accountId, { key: ['wiki progress'], tables: [], read: ({ wiki }) => wiki.getProgress() });

// Registered once, when the module loads, and filed under the account that the event names.
api.wiki.onTreeChanged(({ accountId, tree }) => keepAnswer(treeRead(accountId), tree));
api.wiki.onProgress(({ accountId, progress }) => keepAnswer(progressRead(accountId), progress));

/** The core tells only of the account on screen: whoever comes back reads anew. */
const WHEN_SHOWN = { refetchOnMount: 'always' } as const;

/** Nothing before it is known. */
export const useWikiTree = (): WikiTreeNode[] | undefined =>
  useQuery({ ...treeRead(useAccountId()), ...WHEN_SHOWN }).data;

export const useWikiProgress = (): WikiProgress | undefined =>
  useQuery({ ...progressRead(useAccountId()), ...WHEN_SHOWN }).data;

/**
 * Progress that isn't known yet counts as not updating.
 */
export const isWikiUpdating = (progress: WikiProgress | undefined): boolean =>
  progress?.state === 'running' || progress?.state === 'resuming';
