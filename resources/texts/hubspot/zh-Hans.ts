/*
 * Supplies the Simplified Chinese wording for connecting HubSpot, selecting records, adding a note
 * and showing earlier additions. Its keys follow the type of the English table, including the
 * codes in the error group.
 */
import type { Translation } from '../text-table.ts';
import type { enHubSpot } from './en.ts';

/**
 * A space separates HubSpot from Chinese characters, and sentences use full-width punctuation.
 * Waiting texts start with 正在 where the app itself is working, as in 正在搜索…, but connecting asks
 * the user to go on in the browser.
 */
export const zhHansHubSpot: Translation<typeof enHubSpot> = {
  syncToHubSpot: '添加到 HubSpot',
  connect: {
    description: '连接 HubSpot，即可把此笔记添加到联系人、公司和交易。',
    button: '连接 HubSpot',
    connecting: '请在浏览器中继续…',
    denied: '访问被拒绝，因此未连接 HubSpot。',
    failed: '无法连接 HubSpot，请重试。',
  },
  connected: '已连接 HubSpot',
  disconnect: '断开连接',
  records: {
    label: '添加到',
    searchPlaceholder: '搜索联系人、公司和交易...',
    search: '搜索',
    searching: '正在搜索…',
    empty: '没有结果',
    contacts: '联系人',
    companies: '公司',
    deals: '交易',
  },
  decisions: {
    label: '决定',
    placeholder: '每行一个决定...',
  },
  actionItems: {
    label: '待办事项',
    add: '添加待办事项',
    titlePlaceholder: '需要做什么...',
    dueDate: '截止日期',
    remove: '移除待办事项',
  },
  includeSummary: '包含摘要',
  includeTranscript: '包含转写内容',
  cancel: '取消',
  sync: {
    button: '添加到 HubSpot',
    working: '正在添加…',
    success: '已添加到 HubSpot',
  },
  history: {
    title: '以前添加的',
    done: '已添加',
    pending: '进行中',
    failed: '失败',
    retry: '重试',
  },

  // by error code; every other code shows the generic text
  error: {
    not_connected: 'HubSpot 已断开连接，请重新连接。',
    not_authenticated: '登录 Orvo 后即可使用 HubSpot。',
    rate_limited: 'HubSpot 繁忙，请稍后重试。',
    note_not_found: '此笔记已不存在。',
    network_error: '无法连接 HubSpot。请检查网络连接后重试。',
    generic: 'HubSpot 无法完成此操作，请重试。',
  },
};
