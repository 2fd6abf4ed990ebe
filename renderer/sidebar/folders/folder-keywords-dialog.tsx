/*
 * Lets any code in the window open a dialog in which the keywords of one folder are read and
 * edited. The request travels as a window event to the mounted host, which keeps the target and
 * shows fresh content for each opening. The content reads the folder and its inherited keywords
 * through account queries, holds only what the user has changed, and writes the trimmed text back
 * through the account's data API. A successful save updates the read's answer and closes the
 * dialog, while a failed one leaves it open.
 */
import { useQuery } from '@tanstack/react-query';
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { accountRead, keepAnswer } from '#renderer/foundation/reads/reads.ts';
import { Button } from '#renderer/kit/button.tsx';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '#renderer/kit/dialog.tsx';
import { TextArea } from '#renderer/kit/text-field.tsx';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { InheritedFolderKeywordsList } from '#renderer/recording/keywords/inherited-folder-keywords-list.tsx';
import type { FolderKeywords } from '#shared/notes/keywords.ts';

export interface FolderKeywordsTarget {
  accountId: AccountId;
  folderId: string;
}

export const OPEN_FOLDER_KEYWORDS_DIALOG_EVENT = 'orvo:open-folder-keywords';

/**
 * Listeners run during the dispatch and nothing is queued, so the request has an effect only while
 * a host is mounted.
 */
export function openFolderKeywordsDialog(target: FolderKeywordsTarget): void {
  window.dispatchEvent(new CustomEvent(OPEN_FOLDER_KEYWORDS_DIALOG_EVENT, { detail: target }));
}

/** The main window's one dialog for the keywords of a folder. */
export function FolderKeywordsDialogHost() {
  const [isOpen, setIsOpen] = useState(false);
  // The count makes every opening distinct: opening the same folder twice gives keys 1 and 2, so
  // the content mounts anew. Closing leaves this value in place and only turns isOpen off.
  const [opening, setOpening] = useState<{ target: FolderKeywordsTarget; count: number } | null>(null);
  useEffect(() => {
    const open = (event: Event) => {
      const target = (event as CustomEvent<FolderKeywordsTarget>).detail;
      setOpening((last) => ({ target, count: (last?.count ?? 0) + 1 }));
      setIsOpen(true);
    };
    window.addEventListener(OPEN_FOLDER_KEYWORDS_DIALOG_EVENT, open);
    return () => window.removeEventListener(OPEN_FOLDER_KEYWORDS_DIALOG_EVENT, open);
  }, []);
  return (
    <Dialog open={isOpen} onOpenChange={setIsOpen}>
      {opening && (
        <DialogContent className="max-w-[500px]">
          {/* Nothing that was typed survives until the next opening. */}
          <FolderKeywordsDialogContent
            key={opening.count}
            {...opening.target}
            onDone={() => setIsOpen(false)}
          />
        </DialogContent>
      )}
    </Dialog>
  );
}

/**
 * The same read serves the query and, after a save, keepAnswer, so both use one key.
 */
const folderRead = (accountId: AccountId, folderId: string) =>
  accountRead(accountId, {
    key: ['folder', folderId],
    tables: ['folders'],
    read: ({ folders }) => folders.getById(folderId),
    failure: 'Failed to load folder keywords:',
  });

const inheritedRead = (accountId: AccountId, folderId: string) =>
  accountRead(accountId, {
    key: ['folder-inherited-keywords', folderId],
    tables: ['folders'],
    read: ({ context }) => context.getFolderInheritedKeywords(folderId),
  });

/**
 * One shared array, so that renders without an answer all pass on the same reference.
 */
const NONE: FolderKeywords[] = [];

export function FolderKeywordsDialogContent({
  accountId,
  folderId,
  onDone,
}: FolderKeywordsTarget & { onDone: () => void }) {
  const { t } = useTranslation('sidebar');
  const { t: tCommon } = useTranslation('common');
  const { t: tTranscript } = useTranslation('transcript');
  const read = folderRead(accountId, folderId);
  const { data: folder, isLoadingError } = useQuery(read);
  const { data: inherited = NONE } = useQuery(inheritedRead(accountId, folderId));
  /** Until the user types, changes from elsewhere show. */
  const [typed, setTyped] = useState<string | null>(null);
  const [isSaving, setIsSaving] = useState(false);

  // This is true only when the first load fails. A failed reload with the folder already present
  // does not close the dialog.
  useEffect(() => {
    if (isLoadingError) onDone();
  }, [isLoadingError, onDone]);

  const field = useRef<HTMLTextAreaElement>(null);
  const isLoaded = folder !== undefined;
  // A disabled field cannot take focus, so this waits for the render in which the loaded folder
  // enables it.
  useEffect(() => {
    if (isLoaded) field.current?.focus();
  }, [isLoaded]);

  const stored = folder?.keywords ?? '';
  // With "a" stored, typing "ab" shows "ab", and going back to "a" sets typed to null, so the
  // field follows the stored text again. An emptied field stays empty, because ?? passes over null
  // but not over ''.
  const text = typed ?? stored;
  const isShut = !isLoaded || isSaving;
  const save = async () => {
    setIsSaving(true);
    try {
      const saved = await getAccountDataApi(accountId).folders.update(folderId, { keywords: text.trim() });
      // An empty answer takes the same path as a rejected call: the toast shows and the typed text
      // stays.
      if (!saved) throw new Error('folder_not_found');
      keepAnswer(read, saved);
      onDone();
    } catch (error) {
      console.error('Failed to save folder keywords:', error);
      showErrorToast(t('updateFolderError'));
    } finally {
      setIsSaving(false);
    }
  };

  return (
    <>
      <DialogHeader>
        <DialogTitle>{t('folderKeywords')}</DialogTitle>
        <DialogDescription>{t('folderKeywordsDescription')}</DialogDescription>
      </DialogHeader>
      <InheritedFolderKeywordsList items={inherited} />
      <TextArea
        ref={field}
        aria-label={t('folderKeywords')}
        className="min-h-60"
        placeholder={tTranscript('contextPlaceholder')}
        value={text}
        disabled={isShut}
        onChange={({ target: { value } }) => setTyped(value === stored ? null : value)}
      />
      <DialogFooter>
        <Button variant="outline" onClick={onDone}>
          {tCommon('close')}
        </Button>
        <Button disabled={isShut} onClick={() => void save()}>
          {tCommon('save')}
        </Button>
      </DialogFooter>
    </>
  );
}
