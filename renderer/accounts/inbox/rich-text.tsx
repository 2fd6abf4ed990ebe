/*
 * Turns the stored tree of a notice into React elements. RichText draws one node and calls itself
 * for the children, down to text leaves, which get their bold, italic and other marks from the
 * bits of a number. Links are handed to the system instead of being followed in the window, and
 * pictures share one component with the notice view.
 */
import { createElement, type ReactNode } from 'react';
import { api } from '#bridge/client/window.ts';
import { Picture } from '#renderer/kit/picture.tsx';

/** One piece of a notice, as the content service stores it. */
export interface RichTextNode {
  type?: string;
  children?: RichTextNode[];
  tag?: string;
  listType?: string;
  fields?: { url?: string };
  url?: string;
  text?: string;
  /**
   * Counts as a set of marks only when it is a number; with anything else the text is drawn plain.
   */
  format?: unknown;
  value?: { url?: string; alt?: string; width?: number; height?: number };
}

/** From the inside out. */
const MARKS: readonly (readonly [bit: number, wrap: (text: ReactNode) => ReactNode])[] = [
  [16, (text) => <code className="rounded-sm bg-muted px-1 font-mono text-[0.9em]">{text}</code>],
  [1, (text) => <strong>{text}</strong>],
  [2, (text) => <em>{text}</em>],
  [8, (text) => <u>{text}</u>],
  [4, (text) => <s>{text}</s>],
];

function markedText({ text = '', format }: RichTextNode): ReactNode {
  const marks = typeof format === 'number' ? format : 0;
  // Each bit that is set wraps what the earlier ones made, in the order of the table. For 3, which
  // is 1 + 2, the text goes into strong and that into em; for 17 code is innermost and strong goes
  // around it.
  return MARKS.reduce<ReactNode>((inner, [bit, wrap]) => (marks & bit ? wrap(inner) : inner), text);
}

/** Draws a notice's text. What it doesn't know shows what is in it. */
export function RichText({ node }: { node: RichTextNode }): ReactNode {
  const { type, value } = node;
  if (type === 'text') return markedText(node);
  if (type === 'linebreak') return <br />;
  if (type === 'horizontalrule') return <hr className="my-4" />;
  // An upload without an address goes on to the default case below, which draws its children or
  // nothing.
  if (type === 'upload' && value?.url) return <NoticePicture {...value} url={value.url} />;

  // biome-ignore lint/suspicious/noArrayIndexKey: a notice doesn't change while it shows
  const children = node.children?.map((child, index) => <RichText key={index} node={child} />);
  switch (type) {
    case 'root':
      return <div className="grid gap-3 text-sm leading-relaxed">{children}</div>;
    case 'paragraph':
      return <p>{children}</p>;
    case 'heading': {
      // The tag becomes an element name, so it must be one of h1 to h6. A missing tag, or one such
      // as "h7", gives h2.
      const tag = /^h[1-6]$/.test(node.tag ?? '') ? (node.tag as string) : 'h2';
      return createElement(tag, { className: 'font-semibold text-base' }, children);
    }
    case 'quote':
      return <blockquote className="border-l-2 pl-3 text-muted-foreground italic">{children}</blockquote>;
    case 'list':
      return node.listType === 'number' ? (
        <ol className="list-decimal pl-5">{children}</ol>
      ) : (
        <ul className="list-disc pl-5">{children}</ul>
      );
    case 'listitem':
      return <li>{children}</li>;
    case 'link':
      // The address inside fields wins; the one on the node itself is used when fields has none.
      return <NoticeLink address={node.fields?.url ?? node.url}>{children}</NoticeLink>;
    default:
      // Null instead of an empty div, which would add a gap to the grid of the root.
      return children?.length ? <div>{children}</div> : null;
  }
}

/** Opens outside: the window never leaves its own page. */
function NoticeLink({ address, children }: { address: string | undefined; children: ReactNode }) {
  return (
    <a
      href={address}
      className="text-primary underline underline-offset-4"
      onClick={(event) => {
        // Comes before the check of the address, so the window stays where it is in both cases.
        event.preventDefault();
        if (!address) return;
        api.app
          .openExternal(address)
          .catch((error) => console.error('[Notifications] A link was not opened:', error));
      }}
    >
      {children}
    </a>
  );
}

export function NoticePicture({
  url,
  alt = '',
  width,
  height,
}: {
  url: string;
  alt?: string | undefined;
  width?: number | undefined;
  height?: number | undefined;
}) {
  return (
    <figure>
      <Picture
        src={url}
        alt={alt}
        width={width}
        height={height}
        loading="lazy"
        className="h-auto w-full rounded-md"
      />
    </figure>
  );
}
