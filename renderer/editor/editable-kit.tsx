/*
 * Builds the one list of plugins that gives the note editor its abilities. Behaviour that is
 * written elsewhere as a bare override is wrapped here in a small plugin with a key, configured
 * stock plugins join it, and the shared base kit supplies what is left once the replaced keys are
 * taken out. An override receives the transforms as earlier plugins have left them and may call
 * them or pass them over, so the order in the list decides who acts first on a key, a paste or a
 * deletion. Moving an entry can change behaviour without any error.
 */
import { BoldRules, CodeRules, HighlightRules, ItalicRules, StrikethroughRules } from '@platejs/basic-nodes';
import { CodeBlockRules } from '@platejs/code-block';
import { LinkPlugin } from '@platejs/link/react';
import { TablePlugin } from '@platejs/table/react';
import { createPlatePlugin } from 'platejs/react';
import { LINK_SCHEMES } from '#shared/rich-text/link-schemes.ts';
import { BaseEditorKit } from '#shared/rich-text/plugins.ts';
import { BasicBlocksKit, BlockPlaceholderKit, ListKit, toggle } from './block-kits.ts';
import { decorateCode } from './code/code-decorations.ts';
import { keepTypedCode } from './code/typed-code.ts';
import { copyReadableText } from './copied-text.ts';
import { deleteFromVoids } from './delete-from-voids.ts';
import { selectWholeNote } from './document-edges.ts';
import { copyOnlyContent, writeEquationsAsLatex } from './equations/equation-clipboard.ts';
import { MediaKit } from './media/media-plugin.ts';
import { MediaPreviewDialog } from './media/media-preview.tsx';
import { useUploadErrorToast } from './media/upload-errors.ts';
import { keepOneBlock } from './never-empty.ts';
import { findPathsFast } from './node-paths.ts';
import { beginOwnLines } from './own-lines.ts';
import { PastedPagesPlugin } from './paste/pasted-pages.ts';
import { pasteInPieces } from './paste/pasted-pieces.ts';
import { PastedTextPlugin } from './paste/pasted-text.ts';
import { safeLinkAddress } from './safe-address.ts';
import { GfmSlashKit } from './slash/slash-kit.ts';
import { pasteBehindTable } from './table/pasted-tables.ts';
import { tabIntoNewRow } from './table/table-keys.ts';
import { STAMP_NOW_KEYS, stampTimestampNow } from './timestamps/stamp-now.ts';
import { convertTypedTimestamps } from './timestamps/typed-timestamps.ts';
import { FloatingToolbar, GfmFloatingToolbarButtons } from './toolbar/floating-toolbar.tsx';
import { LinkFloatingToolbar } from './toolbar/link-toolbar.tsx';
import { FORMULA_RULES } from './typed-equations.ts';
import { hrefOfTyped, LINK_RULES } from './typed-links.ts';
import { undoLargeSteps } from './undo/large-undo.ts';
import { undoByPauses } from './undo/undo-steps.ts';
import { writeBehindVoids, writeBelowByArrow } from './write-below.ts';

/** Shortcuts, and the markdown that turns into what it means while it is typed. */
const WRITING_HABITS = createPlatePlugin({
  key: 'writingHabits',
  override: {
    plugins: {
      code_block: { inputRules: [CodeBlockRules.markdown({ on: 'match' })] },
      equation: { inputRules: FORMULA_RULES.equation },
      inline_equation: { inputRules: FORMULA_RULES.inline_equation },
      bold: { ...toggle('mod+b'), inputRules: [BoldRules.markdown()] },
      italic: { ...toggle('mod+i'), inputRules: [ItalicRules.markdown()] },
      underline: toggle('mod+u'),
      strikethrough: { ...toggle('mod+shift+x'), inputRules: [StrikethroughRules.markdown()] },
      code: { ...toggle('mod+e'), inputRules: [CodeRules.markdown()] },
      highlight: { ...toggle('mod+shift+h'), inputRules: [HighlightRules.markdown()] },
      wavyUnderline: toggle('mod+shift+u'),
      // Nobody can be mentioned in a note by now: an at sign is a letter.
      mention: { options: { triggerQuery: () => false } },
    },
  },
});

/**
 * Stands in for the base kit's link plugin, whose key `a` is listed in REPLACED. Where
 * safeLinkAddress gives null or undefined, the typed text goes on unchanged, so transformInput
 * still returns an address.
 */
const NoteLinkPlugin = LinkPlugin.configure({
  render: { afterEditable: () => <LinkFloatingToolbar /> },
  inputRules: LINK_RULES,
  options: {
    allowedSchemes: LINK_SCHEMES,
    // "example.com" is an address to everybody but a browser.
    transformInput: (url: string) => safeLinkAddress(url) ?? url,
    getUrlHref: hrefOfTyped,
  },
});

/**
 * The toolbar is drawn behind the editable area and not inside it, so its buttons are no part of
 * the note's content.
 */
const FloatingToolbarKit = createPlatePlugin({
  key: 'floatingToolbar',
  render: {
    afterEditable: () => (
      <FloatingToolbar>
        <GfmFloatingToolbarButtons />
      </FloatingToolbar>
    ),
  },
});

/** One for each editor. */
function MediaWatch() {
  // A hook needs a mounted component, which a plugin is not. That is why this one sits here,
  // beside the dialog.
  useUploadErrorToast();
  return <MediaPreviewDialog />;
}

const MediaWatchPlugin = createPlatePlugin({
  key: 'mediaWatch',
  render: { afterEditable: () => <MediaWatch /> },
});

/**
 * The shortcut calls stampTimestampNow directly, while convertTypedTimestamps gets the editor's
 * transforms to wrap.
 */
const RecordingTimestampKit = createPlatePlugin({
  key: 'recordingTimestampWriting',
  shortcuts: {
    stampNow: { keys: STAMP_NOW_KEYS, handler: ({ editor }) => stampTimestampNow(editor) },
  },
}).overrideEditor(convertTypedTimestamps);

const EquationClipboardPlugin = createPlatePlugin({
  key: 'equationClipboard',
}).overrideEditor(({ tf: { setFragmentData } }) => ({
  transforms: {
    setFragmentData(data, origin) {
      // The wrapped transform goes first, because the two calls below rework the data that it has
      // written. The other way round it could write over their results.
      setFragmentData(data, origin);
      // Dragged content keeps the data just as the editor wrote it. A copy, a cut or a call
      // without an origin goes on to the rewriting.
      if (origin === 'drag') return;
      writeEquationsAsLatex(data);
      copyOnlyContent(data);
    },
  },
}));

/**
 * From here to TypedCodePlugin the order of the constants means nothing: what counts is their
 * place in GfmEditorKit. Each has its own plugin so that it can be placed there by itself.
 */
const CopiedTextPlugin = createPlatePlugin({ key: 'copiedText' }).overrideEditor(copyReadableText);
const NodePathsPlugin = createPlatePlugin({ key: 'nodePaths' }).overrideEditor(findPathsFast);
const LargeUndoPlugin = createPlatePlugin({ key: 'largeUndo' }).overrideEditor(undoLargeSteps);

const UndoStepsPlugin = createPlatePlugin({ key: 'undoSteps' }).overrideEditor(undoByPauses);

const OwnLinesPlugin = createPlatePlugin({ key: 'ownLines' }).overrideEditor(beginOwnLines);
/**
 * The only one of these that overrides nothing. Decorations are worked out for drawing, so the
 * colours enter neither the document nor its undo history.
 */
const CodeColoursPlugin = createPlatePlugin({ key: 'codeColours', decorate: decorateCode });
const PastedPiecesPlugin = createPlatePlugin({ key: 'pastedPieces' }).overrideEditor(pasteInPieces);
const SelectAllPlugin = createPlatePlugin({ key: 'selectAll' }).overrideEditor(selectWholeNote);
const PastedTablesPlugin = createPlatePlugin({ key: 'pastedTables' }).overrideEditor(pasteBehindTable);
/**
 * The override calls `editor.tf.delete` again with the start moved behind the void, so the
 * shortened range runs through the whole chain once more. If that start lies in another void, the
 * same step repeats for it.
 */
const DeleteFromVoidsPlugin = createPlatePlugin({ key: 'deleteFromVoids' }).overrideEditor(deleteFromVoids);
const OneBlockPlugin = createPlatePlugin({ key: 'oneBlock' }).overrideEditor(keepOneBlock);
const TableKeysPlugin = createPlatePlugin({ key: 'tableKeys' }).overrideEditor(tabIntoNewRow);
const BelowLastPlugin = createPlatePlugin({ key: 'belowLast' }).overrideEditor(writeBelowByArrow);
const BehindVoidsPlugin = createPlatePlugin({ key: 'behindVoids' }).overrideEditor(writeBehindVoids);
const TypedCodePlugin = createPlatePlugin({ key: 'typedCode' }).overrideEditor(keepTypedCode);

const OWN_KITS = [...BasicBlocksKit, ...BlockPlaceholderKit, ...ListKit, ...MediaKit];
/**
 * Two plugins with one key must not meet in the list. The keys of OWN_KITS are gathered by
 * themselves; the three written out belong to replacements that stand further down, such as
 * NoteLinkPlugin and TablePlugin. Whoever replaces another base plugin outside OWN_KITS has to add
 * its key here.
 */
const REPLACED = new Set(['a', 'table', 'slash_input', ...OWN_KITS.map((plugin) => plugin.key)]);

/** All that the note editor's document understands and does; how it looks stands in `views`. */
export const GfmEditorKit = [
  ...OWN_KITS,
  ...BaseEditorKit.filter((plugin) => !REPLACED.has(plugin.key)),
  NoteLinkPlugin,
  FloatingToolbarKit,
  MediaWatchPlugin,
  // A table copies its cells one by one, each through this.
  EquationClipboardPlugin,
  TablePlugin,
  ...GfmSlashKit,
  RecordingTimestampKit,
  PastedPagesPlugin,
  CodeColoursPlugin,
  NodePathsPlugin,
  LargeUndoPlugin,
  UndoStepsPlugin,
  OwnLinesPlugin,
  WRITING_HABITS,
  TypedCodePlugin,
  PastedPiecesPlugin,
  PastedTextPlugin,
  BehindVoidsPlugin,
  OneBlockPlugin,
  DeleteFromVoidsPlugin,
  TableKeysPlugin,
  BelowLastPlugin,
  PastedTablesPlugin,
  // Behind the tables' own, which writes every cell by itself.
  CopiedTextPlugin,
  SelectAllPlugin,
];
