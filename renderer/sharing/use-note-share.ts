/*
 * Keeps the state behind one note's share dialog: what the note contains, the link it may have,
 * and the choices being made. A load collects the note and its share together and fills the
 * choices from them; publishing then creates or updates the link with those choices and puts the
 * result into the same state. Content hashes and store events together tell whether the link lags
 * behind the note. When the cloud asks for a sign-in, the work is handed to the login form and
 * goes on from there.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { useUser } from '#renderer/foundation/user-provider.tsx';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { computeShareContentHash } from '#shared/sharing/content-hash.ts';
import { buildSharePayloadComponents, hasShareableSlideFiles } from '#shared/sharing/share-payload.ts';
import {
  DEFAULT_SHARE_SELECTION,
  SHARE_AUTH_ERROR,
  SHARE_COMPONENT_KEYS,
  type ShareComponentKey,
  type ShareComponentSelection,
  type ShareFailure,
  type ShareInfo,
  type ShareNoteData,
  type ShareUploadFailures,
  type ShareVisibility,
} from '#shared/sharing/share-records.ts';

type Link = Pick<ShareInfo, 'token' | 'shareUrl' | 'visibility' | 'selectedComponents'> & {
  /** Of what it shows; absent where the cloud can't tell. */
  hash: string | undefined;
};

interface Loaded {
  /** Null for a note that is gone. */
  note: ShareNoteData | null;
  /**
   * Null while the note has no link; publishing then creates one instead of updating.
   */
  link: Link | null;
  /** Of what the note says now, in the parts that the link shows. */
  currentHash: string | undefined;
}

export interface NoteShare {
  isChecking: boolean;
  isBusy: boolean;
  loaded: Loaded | null;
  offered: readonly ShareComponentKey[];
  selection: ShareComponentSelection;
  setSelection(selection: ShareComponentSelection): void;
  visibility: ShareVisibility;
  setVisibility(visibility: ShareVisibility): void;
  error: string | null;
  /**
   * Whether the link shows something else than the note says now; undefined where nothing can tell, and while another
   * choice is being made.
   */
  isBehind: boolean | undefined;
  /** Makes the link, or has it show the note as it is now. */
  publish(): Promise<void>;
}

/** The link of a note while its dialog is open. */
export function useNoteShare(accountId: AccountId, noteId: string): NoteShare {
  const { t } = useTranslation('share');
  const { openLoginForm } = useUser();
  const { shares } = useAccountDataApi(accountId);
  const [loaded, setLoaded] = useState<Loaded | null>(null);
  const [isChecking, setChecking] = useState(true);
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  // Set by a store event that touches this note's components, and cleared by a load or a publish.
  // It marks the link as behind without collecting the note again just to compare hashes.
  const [hasChanged, setChanged] = useState(false);
  const [selection, setSelection] = useState(DEFAULT_SHARE_SELECTION);
  const [visibility, setVisibility] = useState<ShareVisibility>('unlisted');
  const latestLoad = useRef(0);
  // Read by callbacks that may finish after the dialog is gone, which a state value captured in a
  // closure couldn't tell them.
  const isOpen = useRef(true);

  /** Answers nothing when it failed, or when the dialog is gone. */
  const load = useCallback(async (): Promise<Loaded | undefined> => {
    latestLoad.current += 1;
    const own = latestLoad.current;
    setChecking(true);
    setError(null);
    try {
      // Both must succeed: the choices are derived from the note and the share together, so one
      // failure rejects the whole load.
      const [note, found] = await Promise.all([shares.collect(noteId), shares.getByNote(noteId)]);
      // Taken for none, a private link would be made anew for everybody.
      if (found.error) throw new Error(found.error);
      if (own !== latestLoad.current) return undefined;
      const answer = read(note, found.share);
      setLoaded(answer);
      // An existing link keeps its own choice. A note without one starts with every part it has,
      // and a missing note falls back to the default.
      setSelection(
        answer.link?.selectedComponents ?? (note ? availabilityOf(note) : DEFAULT_SHARE_SELECTION),
      );
      setVisibility(answer.link?.visibility ?? 'unlisted');
      setChanged(false);
      return answer;
    } catch (failure) {
      if (own !== latestLoad.current) return undefined;
      console.error('Failed to load share data:', failure);
      setError(t('errorCollectingData'));
      return undefined;
    } finally {
      // An overtaken load must leave the flag alone, or it would end the check while the newer
      // load is still running.
      if (own === latestLoad.current) setChecking(false);
    }
  }, [shares, noteId, t]);

  useEffect(() => {
    // Set here as well as initially, because the cleanup sets it to false and the effect runs
    // again when load or noteId changes.
    isOpen.current = true;
    void load();
    const stop = api.desktopSync.onStoreChanged(({ noteIds, tables }) => {
      // An event without noteIds counts as touching this note, too.
      if (tables.includes('note_components') && (!noteIds || noteIds.includes(noteId))) setChanged(true);
    });
    return () => {
      isOpen.current = false;
      latestLoad.current += 1;
      stop();
    };
  }, [load, noteId]);

  /** Whoever has closed the dialog would take a link for private that still is public. */
  const tellError = (text: string) => (isOpen.current ? setError(text) : showErrorToast(text));

  // A known code gets its own translated text. Otherwise a lost connection gets the fallback, and
  // other failures show their raw error, or the fallback if that is empty.
  const tellOfFailure = (failure: ShareFailure, fallback: string) => {
    const known = NOTE_ERRORS[failure.error];
    tellError(known ? t(known) : failure.isConnectionLost ? fallback : failure.error || fallback);
  };

  // After a sign-in the note is loaded again before anything is made. If that load fails, the note
  // is gone or a link turns up, it stops there, so an existing link is shown rather than a second
  // one made.
  const create = async (note: ShareNoteData | null): Promise<void> => {
    const result = await shares.create(noteId, { visibility, selectedComponents: selection });
    if (!result.success) {
      if (result.error !== SHARE_AUTH_ERROR) return tellOfFailure(result, t('errorCreatingShare'));
      // Perhaps the account that signs in has shared it before.
      return openLoginForm(async () => {
        const found = await load();
        if (!found?.note || found.link) return;
        // The load has just reset both choices. These are the values captured when publishing
        // began, and the create call below sends the same ones.
        setSelection(selection);
        setVisibility(visibility);
        await whileBusy(() => create(found.note));
      });
    }
    const { shareToken: token, shareUrl } = result;
    show(note, { token, shareUrl, visibility }, result);
  };

  // Unlike create, it needs no new load after a sign-in: the link is already known, so the same
  // update is simply repeated. The login form isn't awaited, so the first busy phase ends while it
  // is open and the callback enters whileBusy again.
  const update = async (link: Link, note: ShareNoteData | null): Promise<void> => {
    const { token, shareUrl } = link;
    const result = await shares.update(token, { visibility, selectedComponents: selection }, noteId);
    if (result.success) return show(note, { token, shareUrl, visibility: result.visibility }, result);
    if (result.error !== SHARE_AUTH_ERROR) return tellOfFailure(result, t('errorUpdatingShare'));
    openLoginForm(() => whileBusy(() => update(link, note)));
  };

  // Records a successful publish without another load. The link and the note get the same hash, so
  // isBehind becomes false until a store event or another choice. Without a note both hashes are
  // undefined and isBehind is, too. A failed upload of slides, audio or images is told in a toast,
  // but the link still counts as published.
  const show = (
    note: ShareNoteData | null,
    link: Pick<Link, 'token' | 'shareUrl' | 'visibility'>,
    failures: ShareUploadFailures,
  ) => {
    const hash = note ? hashOf(note, selection) : undefined;
    setLoaded({ note, link: { ...link, selectedComponents: selection, hash }, currentHash: hash });
    setVisibility(link.visibility);
    setChanged(false);
    if (failures.slidesUploadFailed) showErrorToast(t('errorSlidesUpload'));
    if (failures.audioUploadFailed) showErrorToast(t('errorAudioUpload'));
    if (failures.imagesUploadFailed) showErrorToast(t('errorImagesUpload'));
  };

  // Catches what the work throws; failures that come back as results are told by the work itself.
  // The busy flag is cleared either way.
  const whileBusy = async (work: () => Promise<void>) => {
    setBusy(true);
    setError(null);
    try {
      await work();
    } catch (failure) {
      const isUpdate = !!loaded?.link;
      console.error(isUpdate ? 'Share update failed:' : 'Share creation failed:', failure);
      tellError(t(isUpdate ? 'errorUpdatingShare' : 'errorCreatingShare'));
    } finally {
      setBusy(false);
    }
  };

  const { note = null, link = null, currentHash } = loaded ?? {};
  const available = note && availabilityOf(note);
  // Without a link, undefined differs from any visibility, so this is true and the second test,
  // which reads link unguarded, isn't reached. With an unlisted link, choosing another visibility
  // or flipping one part makes it true; choosing the old values again makes it false.
  const isChoosing =
    link?.visibility !== visibility ||
    SHARE_COMPONENT_KEYS.some((key) => link.selectedComponents[key] !== selection[key]);
  return {
    isChecking,
    isBusy,
    loaded,
    offered: SHARE_COMPONENT_KEYS.filter((key) => available?.[key]),
    selection,
    setSelection,
    visibility,
    setVisibility,
    error,
    isBehind: link?.hash === undefined || isChoosing ? undefined : hasChanged || link.hash !== currentHash,
    publish: () => whileBusy(() => (link ? update(link, note) : create(note))),
  };
}

const NOTE_ERRORS: Readonly<Record<string, 'dialog.nothingToShare' | 'dialog.noteMissing' | undefined>> = {
  no_data_to_share: 'dialog.nothingToShare',
  note_not_found: 'dialog.noteMissing',
};

/**
 * Null means that a part is absent; an empty value would still count as present. Slides are judged
 * by their files, and annotations need just one of memos and comments.
 */
function availabilityOf({ components }: ShareNoteData): ShareComponentSelection {
  const { transcript, summary, meeting_notes, memo, audio, slideMemos, slideComments } = components;
  return {
    transcript: transcript !== null,
    summary: summary !== null,
    slides: hasShareableSlideFiles(components),
    meeting_notes: meeting_notes !== null,
    memo: memo !== null,
    audio: audio !== null,
    slideAnnotations: slideMemos !== null || slideComments !== null,
  };
}

const hashOf = (note: ShareNoteData, selection: ShareComponentSelection) =>
  computeShareContentHash(buildSharePayloadComponents(note, selection));

/**
 * Turns a share record into the link as the dialog shows it, narrowed to parts the note still has.
 * For example, with shared.memo true, no memo in the note and meeting notes present, meeting_notes
 * is selected and memo is not. currentHash is computed with the record's own choice, not with this
 * adjusted one.
 */
function read(note: ShareNoteData | null, share: ShareInfo | null): Loaded {
  if (!share) return { note, link: null, currentHash: undefined };
  const { token, shareUrl, visibility, selectedComponents: shared, contentHash: hash } = share;
  const available = note && availabilityOf(note);
  // A note's own text was called a memo once. Where there is a memo, too, only that was chosen.
  const isOwnText = shared.memo && !available?.memo;
  const shows = (key: ShareComponentKey) => shared[key] || (key === 'meeting_notes' && isOwnText);
  const parts = SHARE_COMPONENT_KEYS.map((key) => [key, !!available?.[key] && shows(key)]);
  const selectedComponents = Object.fromEntries(parts) as ShareComponentSelection;
  return {
    note,
    link: { token, shareUrl, visibility, selectedComponents, hash },
    currentHash: note ? hashOf(note, shared) : undefined,
  };
}
