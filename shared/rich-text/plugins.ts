import {
  BaseBasicBlocksPlugin,
  BaseBoldPlugin,
  BaseCodePlugin,
  BaseHighlightPlugin,
  BaseItalicPlugin,
  BaseKbdPlugin,
  BaseStrikethroughPlugin,
  BaseSubscriptPlugin,
  BaseSuperscriptPlugin,
  BaseUnderlinePlugin,
} from '@platejs/basic-nodes';
import {
  BaseFontBackgroundColorPlugin,
  BaseFontColorPlugin,
  BaseFontFamilyPlugin,
  BaseFontSizePlugin,
  BaseLineHeightPlugin,
  BaseTextAlignPlugin,
} from '@platejs/basic-styles';
import { BaseCalloutPlugin } from '@platejs/callout';
import { BaseCaptionPlugin } from '@platejs/caption';
import { BaseCodeBlockPlugin } from '@platejs/code-block';
import { BaseCommentPlugin } from '@platejs/comment';
import { BaseDatePlugin } from '@platejs/date';
import { BaseIndentPlugin } from '@platejs/indent';
import { BaseColumnPlugin } from '@platejs/layout';
import { BaseLinkPlugin } from '@platejs/link';
import { BaseListPlugin } from '@platejs/list';
import {
  BaseAudioPlugin,
  BaseFilePlugin,
  BaseImagePlugin,
  BaseMediaEmbedPlugin,
  BasePlaceholderPlugin,
  BaseVideoPlugin,
} from '@platejs/media';
import { BaseMentionPlugin } from '@platejs/mention';
import { BaseSuggestionPlugin } from '@platejs/suggestion';
import { BaseTablePlugin } from '@platejs/table';
import { BaseTocPlugin } from '@platejs/toc';
import { BaseTogglePlugin } from '@platejs/toggle';
import { BaseParagraphPlugin, createSlatePlugin } from 'platejs';
import './short-errors.ts';
import { LINK_SCHEMES } from './link-schemes.ts';
import { MarkdownKit } from './markdown-plugin.ts';
import { RECORDING_TIMESTAMP_KEY } from './recording-timestamp.ts';
import { isInlineElement, WAVY_UNDERLINE_KEY } from './value.ts';

const HEADINGS = ['h1', 'h2', 'h3', 'h4', 'h5', 'h6'];

/** The kinds of block that can be indented and become list items. */
const INDENTABLE_TYPES = [...HEADINGS, 'p', 'blockquote', 'code_block', 'toggle', 'img'];

const ALIGNMENTS = ['start', 'left', 'center', 'right', 'end', 'justify'];
export const LINE_HEIGHTS = [1, 1.2, 1.5, 2, 3];

/** A red wavy underline: text flagged for attention. */
export const BaseWavyUnderlinePlugin = createSlatePlugin({
  key: WAVY_UNDERLINE_KEY,
  node: { isLeaf: true },
}).extendTransforms(({ editor, type }) => ({ toggle: () => editor.tf.toggleMark(type) }));

/** Every editor of notes needs it, also those without views: an unknown element is removed when it tidies up. */
export const BaseRecordingTimestampPlugin = createSlatePlugin({
  key: RECORDING_TIMESTAMP_KEY,
  // The caret passes it like a letter: there is nothing to do inside.
  node: { isElement: true, isInline: true, isVoid: true, isSelectable: false },
});

/** The open command menu of somebody who writes in a shared note: tidying up elsewhere must not close it. */
const BaseMenuPlugin = createSlatePlugin({
  key: 'slash_input',
  node: { isElement: true, isInline: true, isVoid: true },
});

/** What stands in a line is of the line, also where only a newer version knows what it is. */
const BaseUnknownInlinesPlugin = createSlatePlugin({ key: 'unknownInlines' }).overrideEditor(
  ({ api: { isInline } }) => ({
    api: { isInline: (element) => isInline(element) || isInlineElement(element as never) },
  }),
);

// The framework's own equation plugins bring the typesetter and its stylesheet along, which only a view needs.
const BaseEquationPlugin = createSlatePlugin({ key: 'equation', node: { isElement: true, isVoid: true } });
const BaseInlineEquationPlugin = createSlatePlugin({
  key: 'inline_equation',
  node: { isElement: true, isInline: true, isVoid: true },
});

export const BaseBasicBlocksKit = [BaseParagraphPlugin, BaseBasicBlocksPlugin];
export const BaseCodeBlockKit = [BaseCodeBlockPlugin];
export const BaseTableKit = [BaseTablePlugin];
export const BaseToggleKit = [BaseTogglePlugin];
export const BaseTocKit = [BaseTocPlugin];
export const BaseMediaKit = [
  BaseImagePlugin,
  BaseVideoPlugin,
  BaseAudioPlugin,
  BaseFilePlugin,
  BaseCaptionPlugin.configure({
    options: { query: { allow: ['img', 'video', 'audio', 'file', 'media_embed'] } },
  }),
  BaseMediaEmbedPlugin,
  BasePlaceholderPlugin,
];
export const BaseCalloutKit = [BaseCalloutPlugin];
export const BaseColumnKit = [BaseColumnPlugin];
export const BaseMathKit = [BaseInlineEquationPlugin, BaseEquationPlugin];
export const BaseDateKit = [BaseDatePlugin];
export const BaseLinkKit = [BaseLinkPlugin.configure({ options: { allowedSchemes: LINK_SCHEMES } })];
export const BaseMentionKit = [BaseMentionPlugin];
export const BaseBasicMarksKit = [
  BaseBoldPlugin,
  BaseItalicPlugin,
  BaseUnderlinePlugin,
  BaseCodePlugin,
  BaseStrikethroughPlugin,
  BaseSubscriptPlugin,
  BaseSuperscriptPlugin,
  BaseHighlightPlugin,
  BaseWavyUnderlinePlugin,
  BaseKbdPlugin,
];

const inParagraphs = { inject: { targetPlugins: ['p'] } };
export const BaseFontKit = [
  BaseFontColorPlugin.configure(inParagraphs),
  BaseFontBackgroundColorPlugin.configure(inParagraphs),
  BaseFontSizePlugin.configure(inParagraphs),
  BaseFontFamilyPlugin.configure(inParagraphs),
];

export const BaseIndentKit = [
  BaseIndentPlugin.configure({ inject: { targetPlugins: INDENTABLE_TYPES }, options: { offset: 24 } }),
];
export const BaseListKit = [
  ...BaseIndentKit,
  BaseListPlugin.configure({ inject: { targetPlugins: INDENTABLE_TYPES } }),
];
export const BaseAlignKit = [
  BaseTextAlignPlugin.configure({
    inject: {
      nodeProps: {
        defaultNodeValue: 'start',
        nodeKey: 'align',
        styleKey: 'textAlign',
        validNodeValues: ALIGNMENTS,
      },
      targetPlugins: [...HEADINGS, 'p', 'img', 'media_embed'],
    },
  }),
];
export const BaseLineHeightKit = [
  BaseLineHeightPlugin.configure({
    inject: {
      nodeProps: { defaultNodeValue: 1.5, validNodeValues: LINE_HEIGHTS },
      targetPlugins: [...HEADINGS, 'p'],
    },
  }),
];
export const BaseCommentKit = [BaseCommentPlugin];
export const BaseSuggestionKit = [BaseSuggestionPlugin];

/** What gives each node of a note its meaning, without any view. */
export const BaseEditorKit = [
  ...BaseBasicBlocksKit,
  ...BaseCodeBlockKit,
  ...BaseTableKit,
  ...BaseToggleKit,
  ...BaseTocKit,
  ...BaseMediaKit,
  ...BaseCalloutKit,
  ...BaseColumnKit,
  ...BaseMathKit,
  ...BaseDateKit,
  BaseRecordingTimestampPlugin,
  BaseMenuPlugin,
  BaseUnknownInlinesPlugin,
  ...BaseLinkKit,
  ...BaseMentionKit,
  ...BaseBasicMarksKit,
  ...BaseFontKit,
  ...BaseListKit,
  ...BaseAlignKit,
  ...BaseLineHeightKit,
  ...BaseCommentKit,
  ...BaseSuggestionKit,
  ...MarkdownKit,
];
