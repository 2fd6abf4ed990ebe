/*
 * Holds the Japanese wording for the memo editor, its save messages and the memos kept per slide,
 * as plain data typed from the English table.
 */
import type { Translation } from '../text-table.ts';
import type { enMemo } from './en.ts';

/**
 * Translate the values only: keys and the {{page}} marker stay as they are, since the marker
 * stands for a slide number. With 3 filled in, the header reads スライド3のメモ.
 */
export const jaMemo: Translation<typeof enMemo> = {
  editorToolbar: {
    name: '書式',
    turnInto: '変換',
    bold: '太字',
    italic: '斜体',
    underline: '下線',
    strikethrough: '取り消し線',
    code: 'コード',
    highlight: 'ハイライト',
    wavyUnderline: '波線の下線',
    link: 'リンク',
    outdent: 'インデントを減らす',
    indent: 'インデントを増やす',

    // kinds of blocks that text can be turned into
    paragraph: 'テキスト',
    heading1: '見出し1',
    heading2: '見出し2',
    heading3: '見出し3',
    heading4: '見出し4',
    bulletedList: '箇条書き',
    numberedList: '番号付きリスト',
    todoList: 'ToDoリスト',
    codeBlock: 'コードブロック',
    blockquote: '引用',
  },
  saveFailed: '変更を保存できませんでした。',
  saveFailedDiskFull:
    'ディスクがいっぱいのため、変更を保存できませんでした。空きを作ってからもう一度お試しください。',
  slideMemoUnavailable: 'PDFを追加すると、スライドごとにメモを書けます。',
  slideMemoHeader: 'スライド{{page}}のメモ',
  slideMemoPlaceholder: 'このスライドのメモを書く...',
  autoSaveActive: '自動保存オン',
};
