import { BaseSlashPlugin } from '@platejs/slash-command';
import type { TElement } from 'platejs';
import type { OverrideEditor } from 'platejs/react';
import { createPlatePlugin } from 'platejs/react';

const INPUT_TYPE = 'slash_input';

const openMenu: OverrideEditor = ({ editor, tf: { insertNodes, insertText } }) => ({
  transforms: {
    // Undo would open the menu again.
    insertNodes(nodes, options) {
      if ((nodes as TElement).type !== INPUT_TYPE) insertNodes(nodes, options);
      else editor.tf.withoutSaving(() => insertNodes(nodes, options));
    },
    // The search field takes a moment to get the focus; what is typed until then belongs to it.
    insertText(text, options) {
      const input = options?.at ? undefined : editor.api.above<TElement>({ match: { type: INPUT_TYPE } });
      if (!input) {
        insertText(text, options);
        return;
      }
      const [{ typedAhead = '' }, at] = input;
      editor.tf.withoutSaving(() => editor.tf.setNodes({ typedAhead: `${typedAhead}${text}` }, { at }));
    },
  },
});

/** "/" opens the command menu, but in code it is a letter, and over selected text it takes that text's place. */
export const GfmSlashKit = [
  BaseSlashPlugin.configure({
    options: {
      trigger: '/',
      triggerQuery: (editor) =>
        editor.api.isCollapsed() && !editor.api.some({ match: { type: 'code_block' } }),
    },
  }),
  createPlatePlugin({ key: 'slashMenu' }).overrideEditor(openMenu),
];
