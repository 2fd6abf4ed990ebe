/*
 * Holds the Traditional Chinese wording for the memo editor, its save messages and the per-slide
 * memos, typed from the English table.
 */
import type { Translation } from '../text-table.ts';
import type { enMemo } from './en.ts';

/**
 * The terms differ from the Simplified table in more than script, such as 投影片 for a slide, so
 * character conversion can't replace this table. {{page}} stays untranslated.
 */
export const zhHantMemo: Translation<typeof enMemo> = {
  editorToolbar: {
    name: '格式',
    turnInto: '轉換為',
    bold: '粗體',
    italic: '斜體',
    underline: '底線',
    strikethrough: '刪除線',
    code: '程式碼',
    highlight: '螢光標示',
    wavyUnderline: '波浪底線',
    link: '連結',
    outdent: '減少縮排',
    indent: '增加縮排',

    // kinds of blocks that text can be turned into
    paragraph: '內文',
    heading1: '標題 1',
    heading2: '標題 2',
    heading3: '標題 3',
    heading4: '標題 4',
    bulletedList: '項目符號清單',
    numberedList: '編號清單',
    todoList: '待辦清單',
    codeBlock: '程式碼區塊',
    blockquote: '引用',
  },
  saveFailed: '無法儲存你的變更。',
  saveFailedDiskFull: '磁碟已滿，無法儲存你的變更。請騰出一些空間，然後再試一次。',
  slideMemoUnavailable: '新增 PDF 後，可以為每張投影片寫備忘錄。',
  slideMemoHeader: '投影片 {{page}} 的備忘錄',
  slideMemoPlaceholder: '為這張投影片寫備忘錄...',
  autoSaveActive: '自動儲存已開啟',
};
