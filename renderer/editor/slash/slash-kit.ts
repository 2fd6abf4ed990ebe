import { BaseSlashPlugin } from '@platejs/slash-command';
import type { TElement } from 'platejs';
import type { OverrideEditor } from 'platejs/react';
import { createPlatePlugin } from 'platejs/react';
import { isInCode } from '../code/typed-code.ts';
import { withoutUndo } from '../collab-binding.ts';
import { openFieldEarly } from '../early-field.tsx';

const INPUT_TYPE = 'slash_input';

const openMenu: OverrideEditor = ({ editor, tf: { insertNodes } }) => ({
  transforms: {
    insertNodes(nodes, options) {
      if ((nodes as TElement).type !== INPUT_TYPE) {
        insertNodes(nodes, options);
        return;
      }
      // Undo would open the menu again.
      withoutUndo(editor, () => insertNodes(nodes, options));
      openFieldEarly(editor, 'line');
    },
  },
});

/** "/" opens the command menu, but in code it is a letter, and over selected text it takes that text's place. */
export const GfmSlashKit = [
  BaseSlashPlugin.configure({
    options: {
      trigger: '/',
      triggerQuery: (editor) => editor.api.isCollapsed() && !isInCode(editor),
    },
  }),
  createPlatePlugin({ key: 'slashMenu' }).overrideEditor(openMenu),
];
