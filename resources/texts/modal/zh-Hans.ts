/*
 * Holds the Simplified Chinese wording for the new-note fields and for the web build's offer of
 * the desktop app.
 */
import type { Translation } from '../text-table.ts';
import type { enModal } from './en.ts';

/**
 * The continue label speaks of viewing on the web, in line with the body text, which places
 * recording and editing in the app.
 */
export const zhHansModal: Translation<typeof enModal> = {
  titleDefault: '新笔记',
  locationLabel: '位置',
  rootOption: '根级（顶层）',
  dateLabel: '日期',
  changeDateTitle: '修改日期',
  // The web build's offer of the desktop app
  webAppTitle: '下载 Orvo 应用',
  webAppBody: '查看笔记、录音和编辑都在 Orvo 应用中进行。',
  webAppDownload: '获取应用',
  webDownloadStartedTitle: '已开始下载',
  webDownloadRetryPrompt: '下载没有开始？',
  webDownloadRetry: '重新下载',
  webDownloadMore: '其他设备',
  webOfferContinue: '继续在网页上查看',
  webDownloadMac: '下载 macOS 版',
  webDownloadWindows: '下载 Windows 版',
  webRequirementMac: '需要 macOS 14.4 或更高版本',
  webRequirementWindows: '建议使用第 11 代及以上 Intel CPU，AMD 测试中',
};
