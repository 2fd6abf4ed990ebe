/*
 * Ties memos and comments to pages of a slides component through JSON kept in their `metadata`.
 * The builders write that JSON and the two parse functions read it back, giving null for what
 * doesn't fit, so that the listing functions pass over such components without failing. Memos are
 * sorted by page and then indexed with one per page, while comments are collected in the order
 * given and `compareComments` supplies their reading order. When a note's components are copied,
 * `repointSlidesReference` changes the id inside the JSON.
 */
import { parsePlainObject } from '../plain-object.ts';
import { storedContentToRichText } from '../rich-text/stored.ts';
import { richTextHasNothingToKeep } from '../rich-text/value.ts';

/** What ties a memo or a comment to one page of one slides component; `slideIndex` counts from 1. */
export interface SlideMemoKey {
  slidesComponentId: string;
  slideIndex: number;
}

export interface SlideCommentKey extends SlideMemoKey {
  x: number;
  y: number;
}

export interface SlideComment {
  id: string;
  slideIndex: number;
  x: number;
  y: number;
  text: string;
}

/**
 * Every field may be missing, so full rows and partial objects are both accepted.
 */
interface AnnotationComponent {
  id?: string | null;
  component_type?: string | null;
  content_text?: string | null;
  metadata?: string | null;
}

/**
 * Types are checked strictly: a `slideIndex` stored as the text "1" gives null. Further keys in
 * the metadata are ignored.
 */
export function parseSlideMemoMetadata(metadata: string | null | undefined): SlideMemoKey | null {
  const { slidesComponentId, slideIndex } = parsePlainObject(metadata) ?? {};
  return typeof slidesComponentId === 'string' && typeof slideIndex === 'number'
    ? { slidesComponentId, slideIndex }
    : null;
}

/**
 * Builds on the memo's check, so a comment needs all four values; a missing `y` alone makes it
 * null.
 */
export function parseSlideCommentMetadata(metadata: string | null | undefined): SlideCommentKey | null {
  const key = parseSlideMemoMetadata(metadata);
  const { x, y } = parsePlainObject(metadata) ?? {};
  return key && typeof x === 'number' && typeof y === 'number' ? { ...key, x, y } : null;
}

/** The memos of one slides component in the order of its pages. */
export function listSlideMemos<Component extends AnnotationComponent>(
  components: readonly Component[],
  slidesComponentId: string,
): { component: Component; slideIndex: number }[] {
  return components
    .flatMap((component) => {
      if (component.component_type !== 'slide_memo') return [];
      const key = parseSlideMemoMetadata(component.metadata);
      // An unreadable key is undefined here and equals no id, so it drops out together with the
      // memos of other slides.
      return key?.slidesComponentId === slidesComponentId ? [{ component, slideIndex: key.slideIndex }] : [];
    })
    .sort((a, b) => a.slideIndex - b.slideIndex);
}

/**
 * The last memo of a page wins, because later entries replace earlier ones in a Map and the sort
 * keeps the given order within a page. Memos on pages 3, 1, 1 give the keys 1 and 3, with the
 * second memo of page 1.
 */
export function indexSlideMemosByPage<Component extends AnnotationComponent>(
  components: readonly Component[],
  slidesComponentId: string,
): Map<number, Component> {
  return new Map(
    listSlideMemos(components, slidesComponentId).map(({ component, slideIndex }) => [slideIndex, component]),
  );
}

export function collectSlideMemoPages(
  components: readonly AnnotationComponent[],
  slidesComponentId: string,
  hasContent: (contentText: string | null | undefined) => boolean,
): Set<number> {
  // `hasContent` sees only the memo that won its page, so the set agrees with what the index
  // shows.
  const memos = [...indexSlideMemosByPage(components, slidesComponentId)];
  return new Set(memos.filter(([, { content_text }]) => hasContent(content_text)).map(([page]) => page));
}

/** A memo's place is written once; what the user writes there follows. */
export function buildNewSlideMemo({ slidesComponentId, slideIndex }: SlideMemoKey) {
  return {
    component_type: 'slide_memo' as const,
    title: `Slide ${slideIndex}`,
    metadata: JSON.stringify({ slidesComponentId, slideIndex } satisfies SlideMemoKey),
  };
}

/**
 * Starts with empty text, and its metadata holds just the keys that `parseSlideCommentMetadata`
 * requires.
 */
export function buildNewSlideComment({ slidesComponentId, slideIndex, x, y }: SlideCommentKey) {
  return {
    component_type: 'slide_comment' as const,
    title: 'Comment',
    content_text: '',
    metadata: JSON.stringify({ slidesComponentId, slideIndex, x, y } satisfies SlideCommentKey),
  };
}

export function slideMemoIsWorthKeeping(contentText: string | null | undefined): boolean {
  return !richTextHasNothingToKeep(storedContentToRichText(contentText));
}

export function collectSlideComments(
  components: readonly AnnotationComponent[],
  slidesComponentId: string,
): SlideComment[] {
  return components.flatMap(({ id, component_type, content_text, metadata }) => {
    // A comment without an id is left out, since each `SlideComment` must carry one.
    if (!id || component_type !== 'slide_comment') return [];
    const key = parseSlideCommentMetadata(metadata);
    if (key?.slidesComponentId !== slidesComponentId) return [];
    return [{ id, slideIndex: key.slideIndex, x: key.x, y: key.y, text: content_text ?? '' }];
  });
}

/** As they are read: page by page, each from top to bottom. */
export const compareComments = (a: SlideComment, b: SlideComment): number =>
  a.slideIndex - b.slideIndex || a.y - b.y || a.x - b.x;

/** The metadata of a copied memo or comment, tied to the copy of its slides when those were copied too. */
export function repointSlidesReference(
  metadata: string | null,
  copies: ReadonlyMap<string, string>,
): string | null {
  const values = parsePlainObject(metadata);
  const { slidesComponentId } = values ?? {};
  const copy = typeof slidesComponentId === 'string' ? copies.get(slidesComponentId) : undefined;
  // The spread keeps all other values, and the replaced id keeps its position among the keys.
  // Without a copy the original string is returned, not written anew.
  return copy ? JSON.stringify({ ...values, slidesComponentId: copy }) : metadata;
}
