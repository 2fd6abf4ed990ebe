import 'katex/dist/katex.min.css';
import './markdown.css';
import type { PhrasingContent, Root } from 'mdast';
import ReactMarkdown, { type Components } from 'react-markdown';
import rehypeRaw from 'rehype-raw';
import rehypeSanitize, { defaultSchema } from 'rehype-sanitize';
import type { Processor } from 'unified';
import { SKIP, visit } from 'unist-util-visit';
import { preprocessMath } from '#shared/rich-text/markdown-math.ts';
import { MARKDOWN_READ_OPTIONS } from '#shared/rich-text/markdown-syntax.ts';
import { cn } from './class-names.ts';
import { Picture } from './picture.tsx';
import { readSoundly, typesetFormulas } from './sound-markdown.ts';
import { TextBoundary } from './text-boundary.tsx';

/** Reads what the note editor reads: its tables, formulas and Korean emphasis. */
function noteSyntax(this: Processor): void {
  readSoundly(this, () => MARKDOWN_READ_OPTIONS);
}

/** Language models put blanks inside the asterisks, which then mark nothing by the plain rules. */
function looseStrong() {
  return (tree: Root) =>
    visit(tree, 'text', (node, index, parent) => {
      if (!parent || index === undefined || !node.value.includes('**')) return;
      const pieces = node.value.split(/\*\*([^*]+)\*\*/);
      const children = pieces.map(
        (value, place): PhrasingContent =>
          place % 2 === 0 ? { type: 'text', value } : { type: 'strong', children: [{ type: 'text', value }] },
      );
      parent.children.splice(index, 1, ...children);
      return [SKIP, index + children.length];
    });
}

const ALLOWED: typeof defaultSchema = {
  ...defaultSchema,
  // A `source` would load its picture past the `img` beside it.
  tagNames: [...(defaultSchema.tagNames ?? []).filter((name) => name !== 'source'), 'mark', 'u'],
  // Formulas are typeset after all else was cleaned; until then they are code of these classes.
  attributes: {
    ...defaultSchema.attributes,
    code: [['className', /^language-./, 'math-inline', 'math-display']],
  },
};

const COMPONENTS: Components = {
  // Opens in the user's browser.
  a: ({ node: _, ...props }) => <a {...props} target="_blank" rel="noreferrer" />,
  img: ({ node: _, ...props }) => <Picture {...props} />,
};

export function MarkdownText({ content, className }: { content: string; className?: string | undefined }) {
  return (
    <div className={cn('markdown select-text', className)}>
      <TextBoundary letters={() => content} version={content}>
        <ReactMarkdown
          remarkPlugins={[noteSyntax, looseStrong]}
          rehypePlugins={[rehypeRaw, [rehypeSanitize, ALLOWED], typesetFormulas]}
          components={COMPONENTS}
        >
          {preprocessMath(content)}
        </ReactMarkdown>
      </TextBoundary>
    </div>
  );
}
