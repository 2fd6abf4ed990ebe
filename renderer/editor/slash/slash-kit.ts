import { BaseSlashPlugin } from '@platejs/slash-command';
import type { TElement } from 'platejs';
import type { OverrideEditor } from 'platejs/react';
import { createPlatePlugin } from 'platejs/react';
import { isInCode } from '../code/typed-code.ts';
import { withoutUndo } from '../collab-binding.ts';
import { addTypedAhead, expectTypedAhead } from './typed-ahead.ts';

const INPUT_TYPE = 'slash_input';
const MENU_KEYS = ['Enter', 'ArrowDown', 'ArrowUp', 'Backspace', 'Escape'];

const openMenu: OverrideEditor = ({ editor, tf: { insertNodes } }) => ({
  transforms: {
    insertNodes(nodes, options) {
      if ((nodes as TElement).type !== INPUT_TYPE) {
        insertNodes(nodes, options);
        return;
      }
      expectTypedAhead();
      // Undo would open the menu again.
      withoutUndo(editor, () => insertNodes(nodes, options));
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
  createPlatePlugin({
    key: 'slashMenu',
    handlers: {
      onKeyDown: ({ editor, event }) => {
        const isLetter = event.key.length === 1 && !event.ctrlKey && !event.metaKey;
        const isForMenu = MENU_KEYS.includes(event.key);
        if (!(isLetter || isForMenu) || event.target !== event.currentTarget) return undefined;
        const fields = isForMenu ? [INPUT_TYPE] : [INPUT_TYPE, 'equation'];
        if (!editor.api.above({ match: { type: fields } }) || !addTypedAhead(event.key)) return undefined;
        event.preventDefault();
        // Else the editor would delete the field by the first Backspace.
        return true;
      },
    },
  }).overrideEditor(openMenu),
];
