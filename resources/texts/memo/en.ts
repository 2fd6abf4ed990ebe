import type { TextTable } from '../text-table.ts';

/** The note editor's toolbar, failed saves of the editors, and the memos of a note's slides. */
export const enMemo = {
  editorToolbar: {
    name: 'Formatting',
    turnInto: 'Turn into',
    bold: 'Bold',
    italic: 'Italic',
    underline: 'Underline',
    strikethrough: 'Strikethrough',
    code: 'Code',
    highlight: 'Highlight',
    wavyUnderline: 'Wavy underline',
    link: 'Link',
    outdent: 'Outdent',
    indent: 'Indent',

    // kinds of blocks that text can be turned into
    paragraph: 'Text',
    heading1: 'Heading 1',
    heading2: 'Heading 2',
    heading3: 'Heading 3',
    heading4: 'Heading 4',
    bulletedList: 'Bulleted list',
    numberedList: 'Numbered list',
    todoList: 'To-do list',
    codeBlock: 'Code block',
    blockquote: 'Blockquote',
  },
  saveFailed: "Couldn't save your changes.",
  saveFailedDiskFull:
    "Couldn't save your changes because the disk is full. Free up some space, then try again.",
  slideMemoUnavailable: 'Add a PDF to write a memo for each slide.',
  slideMemoHeader: 'Memo for slide {{page}}',
  slideMemoPlaceholder: 'Write a memo for this slide...',
  autoSaveActive: 'Autosave on',
} as const satisfies TextTable;
