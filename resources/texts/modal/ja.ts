/*
 * Holds the Japanese wording for the new-note fields and for the web build's offer of the desktop
 * app.
 */
import type { Translation } from '../text-table.ts';
import type { enModal } from './en.ts';

/**
 * The retry label says "download once more" rather than a general "try again", so it fits only
 * next to the question whether the download has not begun.
 */
export const jaModal: Translation<typeof enModal> = {
  titleDefault: '新しいノート',
  locationLabel: '場所',
  rootOption: '最上位（ルート）',
  dateLabel: '日付',
  changeDateTitle: '日付を変更',
  // The web build's offer of the desktop app
  webAppTitle: 'Orvo アプリをダウンロードしてください',
  webAppBody: 'ノートの閲覧、録音、編集は Orvo アプリでできます。',
  webAppDownload: 'アプリを入手',
  webDownloadStartedTitle: 'ダウンロードを開始しました',
  webDownloadRetryPrompt: 'ダウンロードが始まりませんか？',
  webDownloadRetry: 'もう一度ダウンロード',
  webDownloadMore: 'ほかのデバイス',
  webOfferContinue: 'Web で続ける',
  webDownloadMac: 'macOS 版をダウンロード',
  webDownloadWindows: 'Windows 版をダウンロード',
  webRequirementMac: 'macOS 14.4 以降',
  webRequirementWindows: 'Intel 第11世代以降を推奨、AMD はベータ版',
};
