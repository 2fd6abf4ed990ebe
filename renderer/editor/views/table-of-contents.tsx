import { createContext, useContext } from 'react';
import { isRichTextElement, lettersOf, type RichTextNode } from '#shared/rich-text/value.ts';
import type { ElementViewProps } from './element-view.ts';

export interface HeadingEntry {
  id: string;
  depth: number;
  path: number[];
  title: string;
  type: string;
}

/** The headings with text, in the order of the document. */
export function getHeadingList(
  document: { children: readonly RichTextNode[] } | null | undefined,
): HeadingEntry[] {
  return document ? collectHeadings(document.children, []) : [];
}

function collectHeadings(nodes: readonly RichTextNode[], parent: readonly number[]): HeadingEntry[] {
  return nodes.flatMap((node, index) => {
    if (!isRichTextElement(node)) return [];
    const path = [...parent, index];
    if (!/^h[1-6]$/.test(node.type)) return collectHeadings(node.children, path);
    const title = lettersOf(node);
    if (title === '') return [];
    return [{ id: node.id ?? '', depth: Number(node.type[1]), path, title, type: node.type }];
  });
}

/** Where a table of contents finds the headings: the document around it. */
export const DocumentContext = createContext<{ children: readonly RichTextNode[] } | null>(null);

/** Deeper headings stand flush, like those of the first level. */
const DEPTH_CLASSES = ['', 'pl-0.5', 'pl-6.5', 'pl-12.5'];

export function TocElementStatic({ attributes, children }: ElementViewProps) {
  const headings = getHeadingList(useContext(DocumentContext));
  return (
    <div {...attributes} className="my-2">
      <nav contentEditable={false}>
        {headings.map((heading) => (
          <button
            className={`block w-full truncate rounded-sm px-0.5 py-1 text-left text-muted-foreground underline decoration-border underline-offset-4 hover:bg-accent hover:text-foreground ${DEPTH_CLASSES[heading.depth] ?? 'pl-0.5'}`}
            key={heading.path.join('.')}
            onClick={() => document.getElementById(heading.id)?.scrollIntoView({ behavior: 'smooth' })}
            type="button"
          >
            {heading.title}
          </button>
        ))}
        {headings.length === 0 && (
          <p className="text-sm text-muted-foreground">Create a heading to display the table of contents.</p>
        )}
      </nav>
      {children}
    </div>
  );
}
