import { useCallback, useEffect, useMemo, useReducer, useRef } from 'react';
import type { SlideComment } from '#shared/notes/slide-annotations.ts';
import { dismissToast } from '../kit/toast.tsx';
import { showSaveFailure } from '../note-page/save-failure-toast.tsx';
import type { SlideComments } from './use-slide-comments.ts';

interface NewComment {
  /** As it was placed, with what was typed since. */
  comment: SlideComment;
  /** The id that it was stored under. */
  storedAs?: string;
  /** It comes with the others from now on, or is gone. */
  isOver?: boolean;
}

interface PlacedComments extends Omit<SlideComments, 'createComment'> {
  /** Answers at once, with the id under which the comment is known here. */
  placeComment(place: Pick<SlideComment, 'slideIndex' | 'x' | 'y'>): string;
  /** Another PDF comes: what is still being stored isn't shown on its pages. */
  leave(): void;
}

/** A new comment can be written while it is still being stored; it keeps its id here, and so its caret. */
export function useNewComments(stored: SlideComments): PlacedComments {
  const { comments, createComment } = stored;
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

  const store = useCallback(
    async (one: NewComment) => {
      const { id: name, slideIndex, x, y } = one.comment;
      const notice = `slide-comment-make-${name}`;
      try {
        const id = await createComment({ slideIndex, x, y });
        dismissToast(notice);
        const { text } = one.comment;
        if (!id) one.isOver = true;
        else {
          one.storedAs = id;
          if (text) latest.current.updateCommentText(id, text);
          else if (one.isOver) latest.current.deleteComment(id);
        }
        draw();
      } catch (error) {
        console.error('Failed to make a comment:', error);
        // It stays on its page, with what is written in it.
        if (one.comment.text || !one.isOver) showSaveFailure(notice, error, () => void store(one));
      }
    },
    [createComment],
  );

  const actions = useMemo(
    () => ({
      placeComment(place: Pick<SlideComment, 'slideIndex' | 'x' | 'y'>) {
        const id = `new-${placed.size}`;
        const one = { comment: { ...place, id, text: '' } };
        placed.set(id, one);
        draw();
        void store(one);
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
    [placed, store],
  );
  return useMemo(() => ({ comments: shown, ...actions }), [shown, actions]);
}
