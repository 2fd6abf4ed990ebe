/*
 * Holds the Korean wording for the new-note fields and for the web build's offer of the desktop
 * app.
 */
import type { Translation } from '../text-table.ts';
import type { enModal } from './en.ts';

/**
 * The retry label means "get it again" and the continue label "keep viewing on the web", so both
 * are tied to this offer and don't suit general buttons.
 */
export const koModal: Translation<typeof enModal> = {
  titleDefault: '새 노트',
  locationLabel: '위치',
  rootOption: '최상위 (루트)',
  dateLabel: '날짜',
  changeDateTitle: '날짜 변경',
  // The web build's offer of the desktop app
  webAppTitle: 'Orvo 앱을 다운로드하세요',
  webAppBody: '노트 보기, 녹음, 편집은 Orvo 앱에서 할 수 있어요.',
  webAppDownload: '앱 받기',
  webDownloadStartedTitle: '다운로드를 시작했어요',
  webDownloadRetryPrompt: '다운로드가 안 되나요?',
  webDownloadRetry: '다시 받기',
  webDownloadMore: '다른 기기용',
  webOfferContinue: '웹에서 계속 보기',
  webDownloadMac: 'macOS용 다운로드',
  webDownloadWindows: 'Windows용 다운로드',
  webRequirementMac: 'macOS 14.4 이상',
  webRequirementWindows: 'Intel 11세대 이상 CPU 권장, AMD는 베타',
};
