/*
 * Reads Slack files and canvases as text, and makes and edits canvases. Reading takes two
 * requests: `files.info` gives the record with a private address, then the content is downloaded
 * from there, and HTML is flattened to plain lines. Canvases are read by the same route, with the
 * canvas id as the file id. Writing goes the other way, as Markdown wrapped for the `canvases`
 * methods.
 */
import * as v from 'valibot';
import { MAX_SLACK_FILE_BYTES, MAX_SLACK_FILE_CHARS } from '../constants.ts';
import { type SlackApi, type SlackData, slackError } from './api.ts';
import {
  fileId,
  idOf,
  optionalText,
  recordOf,
  recordsOf,
  type SlackTool,
  slackTool,
  text,
  textOf,
} from './tool.ts';

const readFile = async (slack: SlackApi, file: string) =>
  recordOf((await slack.get('files.info', { file })).file);
/**
 * The download address comes first, the plain private one second. Both may be missing, so callers
 * check before they download.
 */
const addressOf = (file: SlackData) => idOf(file.url_private_download) ?? idOf(file.url_private);

/** What a page says, a line for each of its blocks. */
async function htmlText(html: string): Promise<string> {
  // Loaded on first use, so that the parser costs nothing until some HTML has to be read.
  const { parseHTML } = await import('linkedom');
  // `textContent` knows no blocks: `<p>One</p><p>Two</p>` would read `OneTwo`. A line break after
  // each closing tag, which `$&` keeps in place, holds them apart.
  const lines = html.replace(/<br\s*\/?>|<\/(?:p|div|h[1-6]|li|tr|blockquote|pre)>/gi, '$&\n');
  const { document } = parseHTML(`<!doctype html><html><body>${lines}</body></html>`);
  // Their content would otherwise count as text of the page.
  for (const hidden of document.querySelectorAll('script, style, title')) hidden.remove();
  // Blanks around line breaks, and empty lines, shrink to one break: `One  \n\n  Two` becomes
  // `One\nTwo`. The lookbehind lets a match start only at the beginning of a run of blanks, which
  // spares a rescan from every blank in a long run.
  return (document.body.textContent ?? '').replace(/(?<![^\S\n])[^\S\n]*\n\s*/g, '\n').trim();
}

const isHtml = ({ filetype, mimetype }: SlackData) => filetype === 'quip' || mimetype === 'text/html';
/**
 * Only `text/` is tied to the start of the mimetype; the other words count anywhere in it, as in
 * `application/json`.
 */
const isText = (file: SlackData) =>
  isHtml(file) ||
  ['snippet', 'post'].includes(textOf(file.mode)) ||
  /^text\/|json|xml|yaml|csv|javascript/.test(textOf(file.mimetype));

async function contentOf(slack: SlackApi, file: SlackData) {
  const address = addressOf(file);
  // Decided from the record alone, before anything is downloaded. A missing size becomes NaN,
  // which is never greater, so such a file is still fetched.
  if (!address || !isText(file) || Number(file.size) > MAX_SLACK_FILE_BYTES) return { content: null };
  const source = await slack.download(address);
  const content = isHtml(file) ? await htmlText(source) : source;
  // The limit counts characters after HTML has been flattened. A text of exactly that length is
  // whole and gets no `truncated`.
  return {
    content: content.slice(0, MAX_SLACK_FILE_CHARS),
    ...(content.length > MAX_SLACK_FILE_CHARS && { truncated: true }),
  };
}

const markdown = (written: string) => ({ type: 'markdown', markdown: written });

const CANVAS_ACTIONS = { prepend: 'insert_at_start', append: 'insert_at_end', replace: 'replace' } as const;

async function findSection(slack: SlackApi, canvas_id: string, heading: string) {
  const criteria = { section_types: ['any_header'], contains_text: heading };
  const { sections } = await slack.post('canvases.sections.lookup', { canvas_id, criteria });
  const id = recordsOf(sections)[0]?.id;
  // Going on without an id would be worse than failing: a replace without `section_id` covers the
  // whole canvas. If several headings contain the words, the first that Slack lists is taken.
  if (!id) throw slackError('section_not_found');
  return id;
}

export const CANVAS_TOOLS: readonly SlackTool[] = [
  slackTool({
    name: 'slack_create_canvas',
    description: 'Makes a canvas, as the connected person.',
    scope: 'canvases:write',
    writes: true,
    input: v.object({ title: text('Its title.'), content: text('Its text, in Markdown.') }),
    async run(slack, { title, content }) {
      const made = await slack.post('canvases.create', { title, document_content: markdown(content) });
      return { canvas_id: made.canvas_id };
    },
  }),
  slackTool({
    name: 'slack_read_canvas',
    description: 'Reads the text of a canvas that the connected person sees.',
    scope: 'files:read',
    input: v.object({ canvas_id: fileId }),
    async run(slack, { canvas_id }) {
      const file = await readFile(slack, canvas_id);
      const address = addressOf(file);
      // A canvas without an address is an error here, while `slack_read_file` answers such a file
      // with null content.
      if (!address) throw slackError('canvas_not_found');
      const content = await htmlText(await slack.download(address));
      return { canvas_id, title: idOf(file.title), content };
    },
  }),
  slackTool({
    name: 'slack_update_canvas',
    description:
      'Adds Markdown at the start (prepend) or end (append) of a canvas, as the connected person, or replaces it all, or only the section under section_heading.',
    scope: 'canvases:write',
    writes: true,
    input: v.object({
      canvas_id: fileId,
      action: v.picklist(['prepend', 'append', 'replace']),
      content: text('In Markdown.'),
      section_heading: optionalText('With replace: words of the heading of the section.'),
      title: optionalText('A new title.'),
    }),
    async run(slack, { canvas_id, action, content, section_heading, title }) {
      // The heading counts only with `replace`; the other actions ignore it. An undefined
      // `section_id` vanishes from the JSON.
      const section_id =
        action === 'replace' && section_heading
          ? await findSection(slack, canvas_id, section_heading)
          : undefined;
      const changes: object[] = [
        { operation: CANVAS_ACTIONS[action], section_id, document_content: markdown(content) },
      ];
      if (title) changes.push({ operation: 'rename', title_content: markdown(title) });
      await slack.post('canvases.edit', { canvas_id, changes });
      return { canvas_id, updated: true };
    },
  }),
];

const DETAILS = ['name', 'title', 'mimetype', 'filetype', 'size', 'user', 'created', 'permalink'];

export const FILE_TOOLS: readonly SlackTool[] = [
  slackTool({
    name: 'slack_read_file',
    description:
      'Reads the details of a file that the connected person sees, and the text of text files (snippets, posts, txt, csv, json and the like). File ids come from the search tools.',
    scope: 'files:read',
    input: v.object({ file_id: fileId }),
    async run(slack, { file_id }) {
      const file = await readFile(slack, file_id);
      // Every name in `DETAILS` is in the answer, as null where Slack gave nothing.
      const details = Object.fromEntries(DETAILS.map((name) => [name, file[name] ?? null]));
      return { file_id, ...details, ...(await contentOf(slack, file)) };
    },
  }),
];
