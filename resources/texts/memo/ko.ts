/*
 * Holds the Korean wording for the memo editor's toolbar, its save messages and the per-slide
 * memos, with a shape typed from the English table.
 */
import type { Translation } from '../text-table.ts';
import type { enMemo } from './en.ts';

/**
 * {{page}} must keep its spelling inside the translated text; with 3 filled in, the header reads
 * 슬라이드 3 메모. The disk-full message also asks for space to be freed before a retry.
 */
export const koMemo: Translation<typeof enMemo> = {
  editorToolbar: {
    name: '서식',
    turnInto: '블록 종류 변경',
    bold: '굵게',
    italic: '기울임',
    underline: '밑줄',
    strikethrough: '취소선',
    code: '코드',
    highlight: '하이라이트',
    wavyUnderline: '물결 밑줄',
    link: '링크',
    outdent: '내어쓰기',
    indent: '들여쓰기',

    // kinds of blocks that text can be turned into
    paragraph: '텍스트',
    heading1: '제목 1',
    heading2: '제목 2',
    heading3: '제목 3',
    heading4: '제목 4',
    bulletedList: '글머리 기호 목록',
    numberedList: '번호 목록',
    todoList: '할 일 목록',
    codeBlock: '코드 블록',
    blockquote: '인용문',
  },
  saveFailed: '변경사항을 저장하지 못했습니다.',
  saveFailedDiskFull:
    '디스크 공간이 부족해 변경사항을 저장하지 못했습니다. 공간을 확보한 뒤 다시 시도해 주세요.',
  slideMemoUnavailable: 'PDF를 추가하면 슬라이드마다 메모를 쓸 수 있어요.',
  slideMemoHeader: '슬라이드 {{page}} 메모',
  slideMemoPlaceholder: '이 슬라이드에 대한 메모를 입력하세요...',
  autoSaveActive: '자동저장 켜짐',
};
