/*
 * Holds the Traditional Chinese wording for connecting to Notion, choosing a page and exporting a
 * note to it. It is a translation of its own and not a character conversion of the Simplified
 * table: a transcript is 逐字稿 here and 转写 there, and comments are 留言 instead of 评论.
 */
import type { Translation } from '../text-table.ts';
import type { enNotion } from './en.ts';

/**
 * Copying a string over from `zhHansNotion` therefore needs a check of the vocabulary too. With
 * `number` 3, `slideComments` gives "投影片 3 的留言".
 */
export const zhHantNotion: Translation<typeof enNotion> = {
  exportToNotion: '匯出到 Notion',
  connect: {
    description: '連接 Notion，即可把此筆記匯出為頁面。',
    button: '連接 Notion',
    connecting: '請在瀏覽器中繼續…',
    denied: '存取遭到拒絕，因此未連接 Notion。',
    failed: '無法連接 Notion，請再試一次。',
  },
  connectedTo: '已連接 Notion：{{workspace}}',
  disconnect: '中斷連接',
  page: {
    label: '匯出到此頁面下',
    searchPlaceholder: '搜尋頁面...',
    loading: '正在載入頁面…',
    loadFailed: '無法載入你的頁面。',
    empty: '找不到頁面。請在 Notion 中允許 Orvo 存取某個頁面。',
    untitled: '未命名',
  },
  contents: '要匯出的內容',
  useTabs: '把筆記的各部分放進分頁',
  cancel: '取消',
  export: '匯出',
  exporting: '正在匯出…',
  exportSuccess: '已匯出到 Notion',

  // headings inside the exported page
  section: {
    summary: '摘要',
    note: '筆記',
    transcript: '逐字稿',
    memo: '備忘錄',
    slides: '投影片',
    speaker: '說話者 {{number}}',
    slideFile: '投影片',
    slideMemo: '投影片 {{number}} 的備忘錄',
    slideComments: '投影片 {{number}} 的留言',
  },

  // by error code
  error: {
    not_connected: 'Notion 已中斷連接，請重新連接。',
    not_authenticated: '登入 Orvo 後即可匯出到 Notion。',
    invalid_request: 'Notion 沒有接受此筆記。請嘗試少匯出一些內容。',
    rate_limited: 'Notion 忙碌中，請稍後再試。',
    no_content: '此筆記還沒有可匯出的內容。',
    note_not_found: '此筆記已不存在。',
    network_error: '無法匯出筆記。請檢查網路連線後再試一次。',
    generic: '無法匯出筆記，請再試一次。',
  },
};
