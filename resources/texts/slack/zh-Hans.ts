/*
 * Holds the Simplified Chinese wording for sending a note to Slack, with the keys of enSlack for
 * connecting, channels, summary and errors. The English table is used here as a type, not as a
 * runtime fallback.
 */
import type { Translation } from '../text-table.ts';
import type { enSlack } from './en.ts';

/**
 * connectedTo sets the name off with a full-width colon: a team called Design gives "已连接
 * Slack：Design". Latin names such as Slack, Orvo and AI are spaced from the Chinese text around
 * them.
 */
export const zhHansSlack: Translation<typeof enSlack> = {
  shareToSlack: '分享到 Slack',
  dialogTitle: '分享到 Slack',
  connect: {
    description: '连接 Slack，即可把此笔记发送到频道。',
    button: '连接 Slack',
    connecting: '请在浏览器中继续…',
    denied: '访问被拒绝，因此未连接 Slack。',
    failed: '无法连接 Slack，请重试。',
  },
  connectedTo: '已连接 Slack：{{team}}',
  disconnect: '断开连接',
  channel: {
    label: '频道',
    loading: '正在加载频道…',
    loadFailed: '无法加载频道。',
    empty: '此 Slack 工作区没有你可以发送的频道。',
    placeholder: '选择频道',
    privateBadge: '私密',
  },
  summary: {
    label: '摘要',
    regenerate: '重新写',
    generating: '正在写摘要…',
    placeholder: '为笔记写几句话...',

    // why there is no summary; the message can be sent all the same
    noteNotFound: '此笔记已不存在。',
    noContent: '此笔记还没有可总结的内容。',
    generationFailed: '无法写摘要，你可以自己写。',
    extraAiOff: '消息的 AI 摘要已在设置中关闭，你可以自己写。',
    quotaExceeded: '你已达到 AI 用量上限，可以自己写摘要。',
  },
  cancel: '取消',
  send: '发送',
  sending: '正在发送…',
  sendSuccess: '已发送到 Slack',
  error: {
    notInChannel: 'Orvo 还不在此频道中。请在 Slack 中添加 Orvo 应用，然后重试。',
    notConnected: 'Slack 已断开连接，请重新连接。',
    channelNotFound: '此频道已不存在，请选择其他频道。',
    shareFailed: '无法创建笔记链接，请重试。',
    generic: '无法把笔记发送到 Slack，请重试。',
  },
};
