/** Reads markdown. Runs as a thread of its own: a long text takes seconds, and the core may be recording meanwhile. */
import { parentPort } from 'node:worker_threads';
import { markdownToRichTextValue } from '#shared/rich-text/markdown.ts';

parentPort?.on('message', (markdown: string) => {
  parentPort?.postMessage(markdownToRichTextValue(markdown));
});
