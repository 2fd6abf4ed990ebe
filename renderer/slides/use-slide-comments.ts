import { useQuery } from '@tanstack/react-query';
import { useCallback, useEffect, useMemo, useRef, useSyncExternalStore } from 'react';
import { describeUnsaved } from '#renderer/documents/describe-unsaved.ts';
import { registerPendingSave } from '#renderer/documents/pending-saves.ts';
import { showSaveFailure } from '#renderer/documents/save-failure-toast.tsx';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { getAccountDataApi, useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { accountRead, changeAnswer } from '#renderer/foundation/reads/reads.ts';
import { dismissToast } from '#renderer/kit/toast.tsx';
import {
  buildNewSlideComment,
  collectSlideComments,
  compareComments,
  type SlideComment,
} from '#shared/notes/slide-annotations.ts';
import { SlideCommentEdits } from './slide-comment-edits.ts';

interface NotePlace {
  accountId: AccountId;
  noteId: string;
}

const slideCommentsRead = ({ accountId, noteId }: NotePlace) =>
  accountRead(accountId, {
    key: ['slide-comments', noteId],
    tables: ['note_components'],
    noteId,
    read: ({ noteComponents }) => noteComponents.getByType(noteId, 'slide_comment'),
    failure: 'Failed to load the comments of a note:',
  });

const toastOf = (id: string) => `slide-comment-save-${id}`;

const edits: SlideCommentEdits<NotePlace> = new SlideCommentEdits({
  async save(place, id, text, base) {
    // Null: it was deleted meanwhile, here or on another device.
    const answer = await getAccountDataApi(place.accountId).noteComponents.saveText(id, text, base);
    const { joined = text, ...saved } = answer ?? {};
    changeAnswer(slideCommentsRead(place), (rows) =>
      answer
        ? rows.map((row) => (row.id === id ? { ...row, ...saved, content_text: joined } : row))
        : rows.filter((row) => row.id !== id),
    );
  },
  async remove(place, id) {
    const { noteComponents } = getAccountDataApi(place.accountId);
    // False also says that it was gone already.
    const isGone = (await noteComponents.delete(id)) || !(await noteComponents.getById(id));
    if (!isGone) throw new Error('The comment was not deleted');
    changeAnswer(slideCommentsRead(place), (rows) => rows.filter((row) => row.id !== id));
  },
  onSaved: (id) => dismissToast(toastOf(id)),
  onSaveFailure(id, error) {
    console.error(`Failed to save the comment ${id}:`, error);
    showSaveFailure(toastOf(id), error, () => void edits.flush(id));
  },
  onRemoveFailure(place, id, error) {
    console.error(`Failed to delete the comment ${id}:`, error);
    showSaveFailure(toastOf(id), error, () => void edits.remove(place, id));
  },
});

/** A new comment that isn't stored yet. */
export interface NewlyPlaced {
  readonly text: string;
  /** Settles when it is stored, or couldn't be: then the user has been told. */
  store(): Promise<void>;
}
/** Also those of notes that were left. */
const newlyPlaced = new Map<NewlyPlaced, NotePlace>();

registerPendingSave(
  async () => {
    await Promise.all([...newlyPlaced.keys()].map((comment) => comment.store()));
    await edits.flushAll();
  },
  () => {
    const texts = [...newlyPlaced].map(([{ text }, place]) => ({ place, text }));
    const unsaved = [...texts.filter(({ text }) => text), ...edits.unsaved];
    return Promise.all(
      unsaved.map(({ place, text }) => describeUnsaved(place.accountId, place.noteId, text)),
    );
  },
);

export interface SlideComments {
  /** As they are read. */
  comments: readonly SlideComment[];
  /** Answers the new comment's id, or nothing where there is no PDF. */
  createComment(comment: Omit<SlideComment, 'id'>): Promise<string | undefined>;
  /** Lets the program's end wait for a comment; answers what ends that, once it is stored or gone. */
  awaitComment(comment: NewlyPlaced): () => void;
  updateCommentText(id: string, text: string): void;
  deleteComment(id: string): void;
}

const NONE: readonly SlideComment[] = [];

/** What is written on the pages of one of a note's PDFs. */
export function useSlideComments(noteId: string, slidesComponentId: string | undefined): SlideComments {
  const accountId = useAccountId();
  const place = useMemo(() => ({ accountId, noteId }), [accountId, noteId]);
  const { data } = useQuery(slideCommentsRead(place));
  const version = useSyncExternalStore(edits.watch, edits.getVersion);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the version tells of other edits
  const comments = useMemo(() => {
    if (!data || !slidesComponentId) return NONE;
    return edits.applyTo(collectSlideComments(data, slidesComponentId)).sort(compareComments);
  }, [data, slidesComponentId, version]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever was typed is saved before another PDF comes
  useEffect(() => () => void edits.flushAll(), [place, slidesComponentId]);

  const createComment = useCallback<SlideComments['createComment']>(
    async ({ text, ...point }) => {
      if (!slidesComponentId) return undefined;
      const comment = { ...buildNewSlideComment({ slidesComponentId, ...point }), content_text: text };
      const { noteComponents } = getAccountDataApi(place.accountId);
      const created = await noteComponents.create({ note_id: place.noteId, ...comment });
      if (!created) throw new Error('The note is gone');
      changeAnswer(slideCommentsRead(place), (rows) => [...rows, created]);
      return created.id;
    },
    [place, slidesComponentId],
  );
  const awaitComment = useCallback(
    (comment: NewlyPlaced) => {
      newlyPlaced.set(comment, place);
      return () => void newlyPlaced.delete(comment);
    },
    [place],
  );
  const latest = useRef(data);
  latest.current = data;
  // The same one while comments come and go: the open comment would close with another.
  const updateCommentText = useCallback(
    (id: string, text: string) => {
      const stored = latest.current?.find((row) => row.id === id);
      edits.type(place, id, text, stored && (stored.content_text ?? ''));
    },
    [place],
  );
  const deleteComment = useCallback((id: string) => void edits.remove(place, id), [place]);
  return useMemo(
    () => ({ comments, createComment, awaitComment, updateCommentText, deleteComment }),
    [comments, createComment, awaitComment, updateCommentText, deleteComment],
  );
}
