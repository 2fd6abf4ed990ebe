/*
 * Holds the Traditional Chinese wording for sending a note to Slack, under the same keys as
 * enSlack. It is a separate table because its vocabulary differs from the Simplified one, not just
 * its characters.
 */
import type { Translation } from '../text-table.ts';
import type { enSlack } from './en.ts';

/**
 * Converting characters from zhHansSlack isn't enough when a text changes: sending is 傳送 here and
 * 发送 there, and an app is 應用程式 against 应用. {{team}} keeps its spelling, so a team called Design
 * gives "已連接 Slack：Design".
 */
export const zhHantSlack: Translation<typeof enSlack> = {
  shareToSlack: '分享到 Slack',
  dialogTitle: '分享到 Slack',
  connect: {
    description: '連接 Slack，即可把此筆記傳送到頻道。',
    button: '連接 Slack',
    connecting: '請在瀏覽器中繼續…',
    denied: '存取遭到拒絕，因此未連接 Slack。',
    failed: '無法連接 Slack，請再試一次。',
  },
  connectedTo: '已連接 Slack：{{team}}',
  disconnect: '中斷連接',
  channel: {
    label: '頻道',
    loading: '正在載入頻道…',
    loadFailed: '無法載入頻道。',
    empty: '此 Slack 工作區沒有你可以傳送的頻道。',
    placeholder: '選擇頻道',
    privateBadge: '私人',
  },
  summary: {
    label: '摘要',
    regenerate: '重新撰寫',
    generating: '正在撰寫摘要…',
    placeholder: '為筆記寫幾句話...',

    // why there is no summary; the message can be sent all the same
    noteNotFound: '此筆記已不存在。',
    noContent: '此筆記還沒有可做摘要的內容。',
    generationFailed: '無法撰寫摘要，你可以自己寫。',
    extraAiOff: '訊息的 AI 摘要已在設定中關閉，你可以自己寫。',
    quotaExceeded: '你已達到 AI 用量上限，可以自己寫摘要。',
  },
  cancel: '取消',
  send: '傳送',
  sending: '正在傳送…',
  sendSuccess: '已傳送到 Slack',
  error: {
    notInChannel: 'Orvo 還不在此頻道中。請在 Slack 中新增 Orvo 應用程式，然後再試一次。',
    notConnected: 'Slack 已中斷連接，請重新連接。',
    channelNotFound: '此頻道已不存在，請選擇其他頻道。',
    shareFailed: '無法建立筆記連結，請再試一次。',
    generic: '無法把筆記傳送到 Slack，請再試一次。',
  },
};
