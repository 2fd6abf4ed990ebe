import {
  type AnySlatePlugin,
  createSlateEditor,
  HistoryPlugin,
  NodeIdPlugin,
  type SlateEditor,
} from 'platejs';
import { initDomPolyfill } from '#main/foundation/dom-polyfill.ts';
import { isLine } from '#shared/rich-text/block-changes.ts';
import { normalizeRichTextValue } from '#shared/rich-text/normalize.ts';
import { BaseEditorKit } from '#shared/rich-text/plugins.ts';
import type { RichTextElement, RichTextNode, RichTextValue } from '#shared/rich-text/value.ts';

type Parse = (element: HTMLElement) => Record<string, unknown> | undefined;

function parseParagraph(element: HTMLElement): Record<string, unknown> {
  const indent = element.getAttribute('data-indent');
  return { type: 'p', ...(indent && { indent: Number(indent) }) };
}

function parseListItem(element: HTMLElement): Record<string, unknown> {
  const style = element.getAttribute('data-list-style-type');
  const checked = element.getAttribute('data-checked');
  return {
    type: 'p',
    ...(style && { listStyleType: style, indent: Number(element.getAttribute('data-indent') || 1) }),
    ...(checked !== null && { checked: checked === 'true' }),
  };
}

function parseCode(element: HTMLElement): Record<string, unknown> {
  const lang = element.getAttribute('data-language');
  const lines = (element.textContent ?? '').split('\n');
  const children = lines.map((text) => ({ type: 'code_line', children: [{ text }] }));
  return { type: 'code_block', ...(lang && { lang }), children };
}

/** How the HTML of a model reads where the editor's own rules for pasted pages differ, by the key of the plugin. */
const ELEMENT_RULES: Record<string, { tags: string[]; parse: Parse }> = {
  p: { tags: ['P'], parse: parseParagraph },
  list: { tags: ['LI'], parse: parseListItem },
  code_block: { tags: ['PRE'], parse: parseCode },
  toggle: { tags: ['DETAILS'], parse: () => ({ type: 'toggle' }) },
  callout: { tags: ['ASIDE'], parse: () => ({ type: 'callout' }) },
  video: { tags: ['VIDEO'], parse: () => ({ type: 'video' }) },
  audio: { tags: ['AUDIO'], parse: () => ({ type: 'audio' }) },
  a: {
    tags: ['A'],
    parse: (element) => {
      const url = element.getAttribute('href');
      return url ? { type: 'a', url } : undefined;
    },
  },
};

function readingModelHtml(plugin: AnySlatePlugin): AnySlatePlugin {
  const rule = ELEMENT_RULES[plugin.key];
  if (rule) {
    const deserializer = {
      isElement: true,
      rules: [{ validNodeName: rule.tags }],
      parse: ({ element }: { element: HTMLElement }) => rule.parse(element),
    };
    return plugin.extend({ parsers: { html: { deserializer } } } as never);
  }
  if (plugin.key === 'wavyUnderline') {
    const deserializer = { isLeaf: true, rules: [{ validNodeName: ['INS'] }] };
    return plugin.extend({ parsers: { html: { deserializer } } } as never);
  }
  return plugin;
}

/** Nobody selects cells here. To find the place of each, a text of a thousand tables is looked through a thousand times. */
const withoutCellPlaces = (plugin: AnySlatePlugin): AnySlatePlugin =>
  plugin.key === 'table'
    ? plugin.extendSelectors(() => ({ cellIndices: () => ({ col: 0, row: 0 }) }))
    : plugin;

/** The plugins of the editors in which the core itself works on notes. */
export const EditorAiBaseKit: AnySlatePlugin[] = [
  NodeIdPlugin,
  // Nobody undoes anything here.
  HistoryPlugin.configure({ enabled: false }),
  ...(BaseEditorKit as AnySlatePlugin[]).map(readingModelHtml).map(withoutCellPlaces),
];

/** An editor that nobody sees. It changes nothing about the text that it is given. */
export function createHeadlessEditor(plugins: AnySlatePlugin[] = []): SlateEditor {
  initDomPolyfill();
  return createSlateEditor({ plugins: [...plugins, ...EditorAiBaseKit], skipInitialization: true });
}

export function parseModelHtml(editor: SlateEditor, html: string): RichTextNode[] {
  return editor.api.html.deserialize({ element: html }) as RichTextNode[];
}

let tidyingEditor: SlateEditor | undefined;

/**
 * The text as editors leave it once somebody has written in every block: in old ones, say, a quote's text stands outside
 * any paragraph.
 */
export function tidyRichText(value: readonly RichTextNode[]): RichTextValue {
  // Most blocks are lines, in which there is nothing to put in order.
  return normalizeRichTextValue(value).flatMap((block) => (isLine(block) ? [block] : tidyBlock(block)));
}

function tidyBlock(block: RichTextElement): RichTextValue {
  if (!tidyingEditor) {
    tidyingEditor = createHeadlessEditor();
    // Ids are given out later, always the same to the same text.
    tidyingEditor.setOption(NodeIdPlugin, 'filter', () => false);
  }
  tidyingEditor.children = [block] as never;
  tidyingEditor.tf.normalize({ force: true });
  return normalizeRichTextValue(tidyingEditor.children);
}
