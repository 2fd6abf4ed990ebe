import { useCallback, useEffect, useMemo, useReducer, useRef } from 'react';
import { showSaveFailure } from '#renderer/documents/save-failure-toast.tsx';
import { dismissToast } from '#renderer/kit/toast.tsx';
import type { SlideComment } from '#shared/notes/slide-annotations.ts';
import type { SlideComments } from './use-slide-comments.ts';

interface NewComment {
  /** As it was placed, with what was typed since. */
  comment: SlideComment;
  /** The id that it was stored under. */
  storedAs?: string;
  /** It comes with the others from now on, or is gone. */
  isOver?: boolean;
  storing?: Promise<void> | undefined;
}

interface PlacedComments extends Omit<SlideComments, 'createComment' | 'awaitComment'> {
  /** Answers at once, with the id under which the comment is known here. */
  placeComment(place: Pick<SlideComment, 'slideIndex' | 'x' | 'y'>): string;
  /** Another PDF comes: what is still being stored isn't shown on its pages. */
  leave(): void;
}

/** A new comment can be written while it is still being stored; it keeps its id here, and so its caret. */
export function useNewComments(stored: SlideComments): PlacedComments {
  const { comments, createComment, awaitComment, updateCommentText, deleteComment } = stored;
  const latest = useRef(stored);
  latest.current = stored;
  const placed = useRef(new Map<string, NewComment>()).current;
  const [version, draw] = useReducer((count: number) => count + 1, 0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the version tells of new comments
  const shown = useMemo(() => {
    const names = new Map([...placed].map(([id, { storedAs }]) => [storedAs, id]));
    const known = new Set(comments.map(({ id }) => id));
    const waiting = [...placed.values()].filter(
      ({ storedAs, isOver }) => !isOver && !(storedAs && known.has(storedAs)),
    );
    return [
      ...comments.map((comment) => ({ ...comment, id: names.get(comment.id) ?? comment.id })),
      ...waiting.map(({ comment }) => comment),
    ];
  }, [comments, placed, version]);
  useEffect(() => {
    for (const one of placed.values()) one.isOver ||= comments.some(({ id }) => id === one.storedAs);
  }, [comments, placed]);

  const place = useCallback(
    (one: NewComment) => {
      const { id: name, slideIndex, x, y } = one.comment;
      const notice = `slide-comment-make-${name}`;
      const tryToStore = async () => {
        const isDeleted = () => one.isOver && !one.comment.text;
        if (isDeleted()) return stopAwaiting();
        try {
          const { text } = one.comment;
          const id = await createComment({ slideIndex, x, y, text });
          dismissToast(notice);
          stopAwaiting();
          if (!id) one.isOver = true;
          else {
            one.storedAs = id;
            if (isDeleted()) deleteComment(id);
            else if (one.comment.text !== text) updateCommentText(id, one.comment.text);
          }
          draw();
        } catch (error) {
          console.error('Failed to make a comment:', error);
          // It stays on its page, with what is written in it.
          if (!isDeleted()) showSaveFailure(notice, error, () => void store());
        }
      };
      const store = () => {
        one.storing ??= tryToStore().finally(() => {
          one.storing = undefined;
        });
        return one.storing;
      };
      const stopAwaiting = awaitComment({
        get text() {
          return one.comment.text;
        },
        store,
      });
      void store();
    },
    [createComment, awaitComment, updateCommentText, deleteComment],
  );

  const actions = useMemo(
    () => ({
      placeComment(point: Pick<SlideComment, 'slideIndex' | 'x' | 'y'>) {
        const id = `new-${placed.size}`;
        const one = { comment: { ...point, id, text: '' } };
        placed.set(id, one);
        draw();
        place(one);
        return id;
      },
      updateCommentText(id: string, text: string) {
        const one = placed.get(id);
        if (one) {
          one.comment = { ...one.comment, text };
          draw();
        }
        if (!one || one.storedAs) latest.current.updateCommentText(one?.storedAs ?? id, text);
      },
      deleteComment(id: string) {
        const one = placed.get(id);
        if (one) {
          one.isOver = true;
          one.comment = { ...one.comment, text: '' };
          draw();
        }
        if (!one || one.storedAs) latest.current.deleteComment(one?.storedAs ?? id);
      },
      leave() {
        for (const one of placed.values()) one.isOver = true;
      },
    }),
    [placed, place],
  );
  return useMemo(() => ({ comments: shown, ...actions }), [shown, actions]);
}
