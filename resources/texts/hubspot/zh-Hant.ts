/*
 * Supplies the Traditional Chinese wording for connecting HubSpot, selecting records, adding a
 * note and showing earlier additions. Its keys follow the type of the English table, including the
 * codes in the error group.
 */
import type { Translation } from '../text-table.ts';
import type { enHubSpot } from './en.ts';

/**
 * The wording is its own, not a character-by-character conversion of the Simplified table: a
 * transcript is 逐字稿 here and 转写内容 there. Adding to HubSpot is 加入, while creating an action item is
 * 新增, so the two verbs are not interchangeable.
 */
export const zhHantHubSpot: Translation<typeof enHubSpot> = {
  syncToHubSpot: '加入 HubSpot',
  connect: {
    description: '連接 HubSpot，即可把此筆記加入聯絡人、公司和交易。',
    button: '連接 HubSpot',
    connecting: '請在瀏覽器中繼續…',
    denied: '存取遭到拒絕，因此未連接 HubSpot。',
    failed: '無法連接 HubSpot，請再試一次。',
  },
  connected: '已連接 HubSpot',
  disconnect: '中斷連接',
  records: {
    label: '加入到',
    searchPlaceholder: '搜尋聯絡人、公司和交易...',
    search: '搜尋',
    searching: '正在搜尋…',
    empty: '沒有結果',
    contacts: '聯絡人',
    companies: '公司',
    deals: '交易',
  },
  decisions: {
    label: '決定',
    placeholder: '每行一個決定...',
  },
  actionItems: {
    label: '待辦事項',
    add: '新增待辦事項',
    titlePlaceholder: '需要做什麼...',
    dueDate: '截止日期',
    remove: '移除待辦事項',
  },
  includeSummary: '包含摘要',
  includeTranscript: '包含逐字稿',
  cancel: '取消',
  sync: {
    button: '加入 HubSpot',
    working: '正在加入…',
    success: '已加入 HubSpot',
  },
  history: {
    title: '先前加入的',
    done: '已加入',
    pending: '進行中',
    failed: '失敗',
    retry: '再試一次',
  },

  // by error code; every other code shows the generic text
  error: {
    not_connected: 'HubSpot 已中斷連接，請重新連接。',
    not_authenticated: '登入 Orvo 後即可使用 HubSpot。',
    rate_limited: 'HubSpot 忙碌中，請稍後再試。',
    note_not_found: '此筆記已不存在。',
    network_error: '無法連線到 HubSpot。請檢查網路連線後再試一次。',
    generic: 'HubSpot 無法完成此操作，請再試一次。',
  },
};
