/*
 * Holds the Simplified Chinese wording for the memo editor, its save messages and the per-slide
 * memos, as data without logic.
 */
import type { Translation } from '../text-table.ts';
import type { enMemo } from './en.ts';

/**
 * {{page}} marks where the slide number goes and keeps its English name; 3 gives 幻灯片 3 的备注. The
 * spaces around the marker are part of the text.
 */
export const zhHansMemo: Translation<typeof enMemo> = {
  editorToolbar: {
    name: '格式',
    turnInto: '转换为',
    bold: '粗体',
    italic: '斜体',
    underline: '下划线',
    strikethrough: '删除线',
    code: '代码',
    highlight: '高亮',
    wavyUnderline: '波浪下划线',
    link: '链接',
    outdent: '减少缩进',
    indent: '增加缩进',

    // kinds of blocks that text can be turned into
    paragraph: '正文',
    heading1: '标题 1',
    heading2: '标题 2',
    heading3: '标题 3',
    heading4: '标题 4',
    bulletedList: '项目符号列表',
    numberedList: '编号列表',
    todoList: '待办列表',
    codeBlock: '代码块',
    blockquote: '引用',
  },
  saveFailed: '无法保存你的更改。',
  saveFailedDiskFull: '磁盘已满，无法保存你的更改。请腾出一些空间，然后重试。',
  slideMemoUnavailable: '添加 PDF 后，可以为每张幻灯片写备注。',
  slideMemoHeader: '幻灯片 {{page}} 的备注',
  slideMemoPlaceholder: '为这张幻灯片写备注...',
  autoSaveActive: '自动保存已开启',
};
