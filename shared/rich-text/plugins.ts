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
import { MarkdownPlugin } from './markdown-plugin.ts';
import { RECORDING_TIMESTAMP_KEY } from './recording-timestamp.ts';
import { WAVY_UNDERLINE_KEY } from './value.ts';

const HEADINGS = ['h1', 'h2', 'h3', 'h4', 'h5', 'h6'];

/** The kinds of block that can be indented and become list items. */
export const INDENTABLE_TYPES = [...HEADINGS, 'p', 'blockquote', 'code_block', 'toggle', 'img'];

export const ALIGNMENTS = ['start', 'left', 'center', 'right', 'end', 'justify'];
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

// The framework's own equation plugins bring the typesetter and its stylesheet along, which only a view needs.
const BaseEquationPlugin = createSlatePlugin({ key: 'equation', node: { isElement: true, isVoid: true } });
const BaseInlineEquationPlugin = createSlatePlugin({
  key: 'inline_equation',
  node: { isElement: true, isInline: true, isVoid: true },
});

/** What gives each node of a note its meaning, without any view. */
export const BaseEditorKit = [
  BaseParagraphPlugin,
  BaseBasicBlocksPlugin,
  BaseCodeBlockPlugin,
  BaseTablePlugin,
  BaseTogglePlugin,
  BaseTocPlugin,
  BaseImagePlugin,
  BaseVideoPlugin,
  BaseAudioPlugin,
  BaseFilePlugin,
  BaseCaptionPlugin.configure({
    options: { query: { allow: ['img', 'video', 'audio', 'file', 'media_embed'] } },
  }),
  BaseMediaEmbedPlugin,
  BasePlaceholderPlugin,
  BaseCalloutPlugin,
  BaseColumnPlugin,
  BaseInlineEquationPlugin,
  BaseEquationPlugin,
  BaseDatePlugin,
  BaseRecordingTimestampPlugin,
  BaseLinkPlugin.configure({ options: { allowedSchemes: LINK_SCHEMES } }),
  BaseMentionPlugin,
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
  BaseFontColorPlugin.configure({ inject: { targetPlugins: ['p'] } }),
  BaseFontBackgroundColorPlugin.configure({ inject: { targetPlugins: ['p'] } }),
  BaseFontSizePlugin.configure({ inject: { targetPlugins: ['p'] } }),
  BaseFontFamilyPlugin.configure({ inject: { targetPlugins: ['p'] } }),
  BaseIndentPlugin.configure({ inject: { targetPlugins: INDENTABLE_TYPES }, options: { offset: 24 } }),
  BaseListPlugin.configure({ inject: { targetPlugins: INDENTABLE_TYPES } }),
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
  BaseLineHeightPlugin.configure({
    inject: {
      nodeProps: { defaultNodeValue: 1.5, validNodeValues: LINE_HEIGHTS },
      targetPlugins: [...HEADINGS, 'p'],
    },
  }),
  BaseCommentPlugin,
  BaseSuggestionPlugin,
  MarkdownPlugin,
];
