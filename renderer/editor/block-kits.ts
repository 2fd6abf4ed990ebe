import { BlockquoteRules, HeadingRules } from '@platejs/basic-nodes';
import { createRuleFactory, PathApi, type SlateEditor } from 'platejs';
import { createPlatePlugin } from 'platejs/react';
import { BaseBasicBlocksKit, BaseIndentKit, BaseListKit } from '#shared/rich-text/plugins.ts';
import { LIST_RULES } from './list-rules.ts';
import { toggleQuote } from './toolbar/block-types.ts';

/** The keys that turn a block or a mark on and off. */
export const toggle = (keys: string) => ({ shortcuts: { toggle: { keys } } });

/** Enter in an empty heading ends it, instead of adding another. */
const headingRules = { break: { empty: 'reset', splitReset: true } } as const;

/** Three hyphens at the start of a paragraph. What stands behind them stays below the line. */
const dividerRule = createRuleFactory({
  type: 'blockStart',
  trigger: '-',
  match: '--',
  apply: ({ editor }, match) => {
    const path = editor.api.block()?.[1];
    if (!path) return false;
    editor.tf.withoutNormalizing(() => {
      editor.tf.delete({ at: match.range });
      if (!editor.api.isEmpty(path)) {
        editor.tf.insertNodes({ type: 'hr', children: [{ text: '' }] }, { at: path });
        return;
      }
      editor.tf.setNodes({ type: 'hr' }, { at: path });
      editor.tf.insertNodes(
        { type: 'p', children: [{ text: '' }] },
        { at: PathApi.next(path), select: true },
      );
    });
    return true;
  },
});

const heading = (keys?: string) => ({
  ...(keys && { ...toggle(keys), inputRules: [HeadingRules.markdown()] }),
  rules: headingRules,
});

export const BasicBlocksKit = [
  ...BaseBasicBlocksKit,
  createPlatePlugin({
    key: 'basicBlockHabits',
    override: {
      plugins: {
        h1: heading('mod+alt+1'),
        h2: heading('mod+alt+2'),
        h3: heading('mod+alt+3'),
        h4: heading('mod+alt+4'),
        h5: heading(),
        h6: heading(),
        blockquote: {
          shortcuts: {
            toggle: {
              keys: 'mod+shift+period',
              handler: ({ editor }: { editor: SlateEditor }) => toggleQuote(editor),
            },
          },
          inputRules: [BlockquoteRules.markdown()],
        },
        hr: { inputRules: [dividerRule()] },
      },
    },
  }),
];

/** Says in an empty paragraph how to begin; an editor without it says nothing. */
export const BlockPlaceholderPlugin = createPlatePlugin({
  key: 'blockPlaceholder',
  options: { hint: "Press '/' for commands" },
});
export const BlockPlaceholderKit = [BlockPlaceholderPlugin];

export const IndentKit = BaseIndentKit;
export const ListKit = [
  ...IndentKit,
  ...BaseListKit.slice(IndentKit.length),
  createPlatePlugin({ key: 'listHabits', override: { plugins: { list: { inputRules: LIST_RULES } } } }),
];
