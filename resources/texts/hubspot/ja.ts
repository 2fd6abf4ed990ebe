/*
 * Supplies the Japanese wording for connecting HubSpot, selecting records, adding a note and
 * showing earlier additions. Keys come from the type of the English table, and the error texts are
 * chosen by code, not by the step that failed.
 */
import type { Translation } from '../text-table.ts';
import type { enHubSpot } from './en.ts';

/**
 * Full sentences are polite and end in 。, while labels and buttons are short noun or verb forms
 * without it. HubSpot is joined to the Japanese text with no space. syncToHubSpot and sync.button
 * share one wording and should change together.
 */
export const jaHubSpot: Translation<typeof enHubSpot> = {
  syncToHubSpot: 'HubSpotに追加',
  connect: {
    description: 'HubSpotに接続すると、このノートをコンタクト、会社、取引に追加できます。',
    button: 'HubSpotに接続',
    connecting: 'ブラウザで続けてください…',
    denied: 'アクセスが拒否されたため、HubSpotに接続しませんでした。',
    failed: 'HubSpotに接続できませんでした。もう一度お試しください。',
  },
  connected: 'HubSpotに接続しています',
  disconnect: '接続を解除',
  records: {
    label: '追加先',
    searchPlaceholder: 'コンタクト、会社、取引を検索...',
    search: '検索',
    searching: '検索中…',
    empty: '結果なし',
    contacts: 'コンタクト',
    companies: '会社',
    deals: '取引',
  },
  decisions: {
    label: '決定事項',
    placeholder: '1行に1つの決定事項...',
  },
  actionItems: {
    label: 'やること',
    add: 'やることを追加',
    titlePlaceholder: '何をするか...',
    dueDate: '期限',
    remove: 'やることを外す',
  },
  includeSummary: '要約を含める',
  includeTranscript: '文字起こしを含める',
  cancel: 'キャンセル',
  sync: {
    button: 'HubSpotに追加',
    working: '追加中…',
    success: 'HubSpotに追加しました',
  },
  history: {
    title: '以前に追加したもの',
    done: '追加済み',
    pending: '処理中',
    failed: '失敗',
    retry: '再試行',
  },

  // by error code; every other code shows the generic text
  error: {
    not_connected: 'HubSpotの接続が切れています。もう一度接続してください。',
    not_authenticated: 'HubSpotを使うにはOrvoにログインしてください。',
    rate_limited: 'HubSpotが混み合っています。しばらくしてからもう一度お試しください。',
    note_not_found: 'このノートはもうありません。',
    network_error: 'HubSpotに接続できませんでした。インターネット接続を確認して、もう一度お試しください。',
    generic: 'HubSpotで処理できませんでした。もう一度お試しください。',
  },
};
