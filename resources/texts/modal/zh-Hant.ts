/*
 * Holds the Traditional Chinese wording for the new-note fields and the web build's app offer.
 */
import type { Translation } from '../text-table.ts';
import type { enModal } from './en.ts';

/**
 * Wording is chosen separately from the Simplified table, for example 應用程式 against 应用 for the app,
 * so a change in one must be carried to the other by hand.
 */
export const zhHantModal: Translation<typeof enModal> = {
  titleDefault: '新筆記',
  locationLabel: '位置',
  rootOption: '最上層（根目錄）',
  dateLabel: '日期',
  changeDateTitle: '變更日期',
  // The web build's offer of the desktop app
  webAppTitle: '下載 Orvo 應用程式',
  webAppBody: '查看筆記、錄音和編輯都在 Orvo 應用程式中進行。',
  webAppDownload: '取得應用程式',
  webDownloadStartedTitle: '已開始下載',
  webDownloadRetryPrompt: '下載沒有開始？',
  webDownloadRetry: '重新下載',
  webDownloadMore: '其他裝置',
  webOfferContinue: '繼續在網頁上檢視',
  webDownloadMac: '下載 macOS 版',
  webDownloadWindows: '下載 Windows 版',
  webRequirementMac: '需要 macOS 14.4 或更新版本',
  webRequirementWindows: '建議使用第 11 代以上 Intel CPU，AMD 測試中',
};
