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

/** In all tables of contents of a text: each lists every heading, and hundreds of them would hold up the window for long. */
const MOST_ENTRIES = 5_000;

const countTables = (nodes: readonly RichTextNode[]): number =>
  nodes.reduce(
    (sum, node) =>
      isRichTextElement(node) ? sum + (node.type === 'toc' ? 1 : countTables(node.children)) : sum,
    0,
  );

/** Where a table of contents finds the headings: the document around it. */
export const DocumentContext = createContext<{ children: readonly RichTextNode[] } | null>(null);

/** Deeper headings stand flush, like those of the first level. */
const DEPTH_CLASSES = ['', 'pl-0.5', 'pl-6.5', 'pl-12.5'];

export function TocElementStatic({ attributes, children }: ElementViewProps) {
  const document = useContext(DocumentContext);
  const room = MOST_ENTRIES / Math.max(countTables(document?.children ?? []), 1);
  const headings = getHeadingList(document).slice(0, room);
  return (
    <div {...attributes} className="my-2">
      <nav contentEditable={false}>
        {headings.map((heading) => (
          <button
            className={`block w-full truncate rounded-sm px-0.5 py-1 text-left text-muted-foreground underline decoration-border underline-offset-4 hover:bg-accent hover:text-foreground ${DEPTH_CLASSES[heading.depth] ?? 'pl-0.5'}`}
            key={heading.path.join('.')}
            onClick={() => window.document.getElementById(heading.id)?.scrollIntoView({ behavior: 'smooth' })}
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
