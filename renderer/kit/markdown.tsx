import { lazy, Suspense } from 'react';

/** Few screens show any, and most of it is formulas and tables that come seldom. */
const MarkdownText = lazy(async () => ({ default: (await import('./markdown-text.tsx')).MarkdownText }));

/** Markdown of others, to read: nothing in it can run or reach the core. */
export function Markdown({ content, className }: { content: string; className?: string }) {
  return (
    <Suspense fallback={null}>
      <MarkdownText content={content} className={className} />
    </Suspense>
  );
}
