/*
 * Turns a leaf of text and its marks into nested tags. `drawMarks` goes through a fixed list and
 * wraps what is drawn so far once for each mark that is set, so a later entry of the list ends up
 * further outside. `fontStyle` gives colours and font apart from that, as a style that its caller
 * has to put on a tag.
 */
import type { CSSProperties, ReactNode } from 'react';
import type { RichTextLeaf } from '#shared/rich-text/value.ts';

interface LeafViewProps {
  leaf: RichTextLeaf;
  children: ReactNode;
}

export function CodeLeafStatic({ children }: LeafViewProps) {
  return (
    <code className="rounded-md bg-muted px-[0.3em] py-[0.2em] font-mono text-[0.875em] whitespace-pre-wrap has-data-slate-zero-width:bg-transparent has-data-slate-zero-width:p-0">
      {children}
    </code>
  );
}

export function HighlightLeafStatic({ children }: LeafViewProps) {
  return <mark className="rounded-xs bg-yellow-300/45 text-inherit dark:bg-yellow-300/30">{children}</mark>;
}

export function WavyUnderlineLeafStatic({ children }: LeafViewProps) {
  return <u className="decoration-destructive decoration-wavy">{children}</u>;
}

export function KbdLeafStatic({ children }: LeafViewProps) {
  return (
    <kbd className="rounded border border-border bg-muted px-1.5 py-0.5 font-mono text-[0.8em] shadow-xs">
      {children}
    </kbd>
  );
}

export function CommentLeafStatic({ children }: LeafViewProps) {
  return <span className="border-b-2 border-yellow-400/60 bg-yellow-400/15">{children}</span>;
}

/** A removal by any of the suggestions over the text counts as one. */
export function SuggestionLeafStatic({ leaf, children }: LeafViewProps) {
  // Suggestions lie on the leaf under keys that begin with `suggestion_`, so the names can't be
  // listed beforehand. With one of type `insert` and one of type `remove` the text is drawn as
  // deleted; an entry that is null is passed over, and without any removal the text is drawn as
  // inserted.
  const isRemoval = Object.entries(leaf).some(
    ([key, data]) => key.startsWith('suggestion_') && (data as { type?: string } | null)?.type === 'remove',
  );
  if (isRemoval) return <del className="text-muted-foreground line-through">{children}</del>;
  return <ins className="bg-primary/10 text-primary no-underline">{children}</ins>;
}

/** Innermost first. */
const MARK_VIEWS: [mark: string, View: (props: LeafViewProps) => ReactNode][] = [
  ['bold', ({ children }) => <strong className="font-semibold">{children}</strong>],
  ['italic', ({ children }) => <em>{children}</em>],
  ['underline', ({ children }) => <u>{children}</u>],
  ['code', CodeLeafStatic],
  ['strikethrough', ({ children }) => <s>{children}</s>],
  ['subscript', ({ children }) => <sub>{children}</sub>],
  ['superscript', ({ children }) => <sup>{children}</sup>],
  ['highlight', HighlightLeafStatic],
  ['wavyUnderline', WavyUnderlineLeafStatic],
  ['kbd', KbdLeafStatic],
  ['comment', CommentLeafStatic],
  ['suggestion', SuggestionLeafStatic],
];

/** The text with the look of its marks around it. */
export function drawMarks(leaf: RichTextLeaf, text: ReactNode): ReactNode {
  let drawn = text;
  // Most text has no marks at all.
  for (const key in leaf) {
    // One key besides `text` is enough to go through the whole list, and the `break` keeps that to
    // a single time: without it, a leaf with two marks would get both of their tags twice. Bold
    // and italic give a strong inside an em, whatever the order of the leaf's keys.
    if (key !== 'text') {
      for (const [mark, View] of MARK_VIEWS) if (leaf[mark]) drawn = <View leaf={leaf}>{drawn}</View>;
      break;
    }
  }
  return drawn;
}

export function fontStyle(leaf: RichTextLeaf): CSSProperties | undefined {
  const { color, backgroundColor, fontSize, fontFamily } = leaf;
  // Without any of the four there is no style object at all. As soon as one is set, all four are
  // handed on as they are, and React leaves out those that are undefined.
  if (!color && !backgroundColor && !fontSize && !fontFamily) return undefined;
  return { color, backgroundColor, fontSize, fontFamily };
}
