/*
 * Draws the kinds of element that stand within a line: links, dates, mentions and a fallback of
 * bare words. Each spreads the editor's attributes on its outermost tag and keeps `children`
 * inside it, also where the visible label comes from the element's own fields. Such labels aren't
 * editable, for their words are no text of the document.
 */
import { useContext } from 'react';
import { safeLinkAddress } from '../safe-address.ts';
import { dateLabel } from './date-label.ts';
import type { ElementViewProps } from './element-view.ts';
import { InnerLinksContext } from './inner-links.ts';

export function LinkElementStatic({ element, attributes, children }: ElementViewProps) {
  // The context gives a function only for an address that it takes for an inner one. The link then
  // has no `href`, so its role and its click make it a link; with the default context it's always
  // one of the web.
  const open = useContext(InnerLinksContext)(element.url);
  return (
    <a
      {...attributes}
      className="font-medium text-primary underline decoration-primary/50 underline-offset-4 hover:decoration-primary [&[role=link]]:cursor-pointer"
      {...(open
        ? // Whoever selects some of its words doesn't want to leave.
          { role: 'link', onClick: () => getSelection()?.isCollapsed !== false && open() }
        : { href: safeLinkAddress(element.url) })}
      rel="noopener noreferrer"
      target="_blank"
    >
      {children}
    </a>
  );
}

export function DateElementStatic({ element, attributes, children }: ElementViewProps) {
  return (
    <span {...attributes} className="inline-block">
      <span className="rounded-sm bg-muted px-1 text-muted-foreground" contentEditable={false}>
        {dateLabel(element.date)}
      </span>
      {children}
    </span>
  );
}

export function MentionElementStatic({ element, attributes, children }: ElementViewProps) {
  const value = String(element.value ?? '');
  const first = element.children[0];
  // The look follows the first child alone: bold and underline there give `font-bold underline`,
  // and without a child no class is added.
  const marks = [
    first?.bold && 'font-bold',
    first?.italic && 'italic',
    first?.underline && 'underline',
  ].filter(Boolean);
  return (
    <span {...attributes} className="inline-block" data-slate-value={value}>
      <span
        className={['rounded-md bg-muted px-1.5 py-0.5 text-sm', ...marks].join(' ')}
        contentEditable={false}
      >
        @{value}
      </span>
      {children}
    </span>
  );
}

/** Of a newer version: only its words can be shown. */
export function UnknownInlineElement({ attributes, children }: ElementViewProps) {
  return <span {...attributes}>{children}</span>;
}
