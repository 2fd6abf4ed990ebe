/*
 * Holds the Simplified Chinese wording for connecting to Notion, choosing a page and exporting a
 * note to it. Strings under `section` are written into the exported page, while the others speak
 * to the user in the app. The type-only imports check the table against the English one without
 * loading that at run time.
 */
import type { Translation } from '../text-table.ts';
import type { enNotion } from './en.ts';

/**
 * `slides` and `slideFile` have the same text here but are separate keys, so both must stay. With
 * `number` 3, `slideMemo` gives "幻灯片 3 的备注".
 */
export const zhHansNotion: Translation<typeof enNotion> = {
  exportToNotion: '导出到 Notion',
  connect: {
    description: '连接 Notion，即可把此笔记导出为页面。',
    button: '连接 Notion',
    connecting: '请在浏览器中继续…',
    denied: '访问被拒绝，因此未连接 Notion。',
    failed: '无法连接 Notion，请重试。',
  },
  connectedTo: '已连接 Notion：{{workspace}}',
  disconnect: '断开连接',
  page: {
    label: '导出到此页面下',
    searchPlaceholder: '搜索页面...',
    loading: '正在加载页面…',
    loadFailed: '无法加载你的页面。',
    empty: '没有找到页面。请在 Notion 中允许 Orvo 访问某个页面。',
    untitled: '无标题',
  },
  contents: '要导出的内容',
  useTabs: '把笔记的各部分放进标签页',
  cancel: '取消',
  export: '导出',
  exporting: '正在导出…',
  exportSuccess: '已导出到 Notion',

  // headings inside the exported page
  section: {
    summary: '摘要',
    note: '笔记',
    transcript: '转写',
    memo: '备注',
    slides: '幻灯片',
    speaker: '说话人 {{number}}',
    slideFile: '幻灯片',
    slideMemo: '幻灯片 {{number}} 的备注',
    slideComments: '幻灯片 {{number}} 的评论',
  },

  // by error code
  error: {
    not_connected: 'Notion 已断开连接，请重新连接。',
    not_authenticated: '登录 Orvo 后即可导出到 Notion。',
    invalid_request: 'Notion 没有接受此笔记。请尝试少导出一些内容。',
    rate_limited: 'Notion 繁忙，请稍后重试。',
    no_content: '此笔记还没有可导出的内容。',
    note_not_found: '此笔记已不存在。',
    network_error: '无法导出笔记。请检查网络连接后重试。',
    generic: '无法导出笔记，请重试。',
  },
};
