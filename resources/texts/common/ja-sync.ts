/*
 * Holds the Japanese wording for the state of syncing, the reasons it pauses or stops, its page,
 * and the changes the server did not take, with texts for recovering and comparing them. Texts for
 * the account, integrations, saved files and deleted notes are kept here as well. The imports are
 * types only and vanish when the module runs, so no text comes from the English table. jaCommon
 * spreads this table after the general, dialog and settings ones, so a top-level key added here
 * must not already be used in another of them.
 */
import type { Translation } from '../text-table.ts';
import type { enSync } from './en-sync.ts';

/**
 * Counters stand right after their placeholders, and Japanese needs no plural: count 1 and 3 give
 * "1件" and "3件" in syncExcludedChanges, and days 7 gives "残り7日" in daysLeft. The values must
 * therefore come without a unit, or it would appear twice. syncPendingUploadsCount has no counter
 * and shows the number alone. With done 4 and total 12, syncProgressCount reads "4 / 12". syncNone
 * and syncLastSyncedNever share one wording but answer different questions, so they stay separate
 * keys. The deletion texts distinguish the cloud copy, which goes, from the notes on this device,
 * which stay; that distinction must survive rewording.
 */
export const jaSync: Translation<typeof enSync> = {
  // Sync: heading and line of the status
  syncHeroTitle: 'ノートを同期しましょう',
  syncHeroSyncing: '同期中…',
  syncHeroClaiming: '同期を準備中…',
  syncHeroReconnecting: '再接続中…',
  syncHeroStalled: '同期待ちの変更があります',
  syncHeroPaused: '同期を一時停止しています',
  syncHeroBlocked: '同期が停止しました',
  syncHeroDeleting: 'クラウドのデータを削除中…',
  syncHeroDeletePending: 'クラウドのデータはまだ削除されていません',
  syncUpToDate: 'すべて同期済みです',
  syncUpToDateSubtitle: 'どのデバイスでも同じノートが見られます。',
  syncStartDescription: 'ログインしたすべてのデバイスで、ノートを最新に保ちます。',
  syncClaimingDescription: 'このデバイスのノートをアカウントに追加しています。',
  syncReconnecting: 'そのまま作業を続けられます。オンラインに戻ると変更が同期されます。',
  syncDeletingDescription: 'このデバイスのノートは残ります。',
  syncDeletePendingDescription: '削除が中断されました。もう一度試して完了させてください。',
  syncSyncingUploading: '最新の変更を送信しています',
  syncSyncingDownloading: '最新のファイルを受信しています',
  syncStalledUploadDescription: '送信できなかった変更があります。このデバイスに安全に保存されています。',
  syncStalledDownloadDescription: 'ほかのデバイスの変更の一部を受信できませんでした。',
  syncPillConnected: '接続済み',
  syncPillReconnecting: '再接続中',
  syncPillStalled: '待機中',
  syncPillPaused: '一時停止中',
  syncPillBlocked: '停止',

  // Sync: why it is paused or stopped
  syncError: '同期中に問題が発生しました。もう一度お試しください。',
  syncSignInRequired: 'ノートを同期するにはログインしてください。',
  syncDifferentUser:
    'このデバイスのノートは別のアカウントのものです。同期するには、そのアカウントでログインしてください。',
  syncBackendMismatch: 'このデバイスのノートは別のサーバーと同期されていました。',
  syncVersionUnsupported: '同期を続けるにはOrvoをアップデートしてください。',

  // Sync: the page
  syncPageSubtitle: 'ノート、フォルダ、ファイルをすべてのデバイスで',
  syncAccount: 'アカウント',
  syncNone: 'なし',
  syncLastSynced: '前回の同期',
  syncLastSyncedNever: 'なし',
  syncPendingUploads: '送信待ち',
  syncPendingUploadsCount: '{{count}}',
  syncProgressLabel: 'このデバイスへのファイル',
  syncProgressUploadingNotes: 'アカウントへのノート',
  syncProgressUploadingFiles: 'アカウントへのファイル',
  syncProgressCount: '{{done}} / {{total}}',
  syncStartAction: '同期を開始',
  syncRetry: '再試行',
  syncRetryDelete: 'クラウドのデータを削除',
  syncPausePersonalAction: '個人のノートの同期を停止',
  syncPausePersonalDescription:
    '個人のノートの変更はこのデバイスに残ります。チームのノートの同期は続きます。',
  syncPersonalOffTitle: '個人のノートは同期していません',
  syncDisconnectDeleteTitle: '同期を停止して、クラウドのデータを削除しますか？',
  syncDisconnectDeleteDescription:
    '個人のノートとファイルはクラウドから削除され、このデバイスには残ります。この操作は元に戻せません。',
  syncDisconnectDeleteConfirm: 'クラウドのデータを削除',
  syncDisconnectDeleteAction: '同期を停止してクラウドのデータを削除',

  // Sync: changes that the server did not take
  syncExcludedChanges: '同期されなかった変更: {{count}}件',
  syncExcludedChangesDescription: 'このデバイスに残っているので、確認して元に戻せます。',
  syncReviewChanges: '変更を確認',
  syncReviewChangesDescription: 'このデバイスで行った変更ですが、アカウントには入っていません。',
  syncNoExcludedChanges: 'すべての変更が同期されました',
  syncOlderChanges: '以前の変更を表示',
  syncReadChangesFailed: '変更を読み込めませんでした',
  syncRetryDescription: '個人のノートをすべて送り直すこともできます。',
  syncRetryPersonal: '個人のノートを再送信',
  syncRetryQueued: '個人のノートを再送信しています。',
  syncRetryFailed: '個人のノートを再送信できませんでした',
  syncRecoveryDescription: '変更を新しい個人のノートとして取り戻せます。今あるノートはそのままです。',
  syncRecoveryCreate: 'ノートとして取り戻す',
  syncRecoveryCreated: '変更を新しいノートに入れました。',
  syncRecoveryFailed: '変更を取り戻せませんでした',
  syncRecoveryNoteTitle: '取り戻した変更',

  // Sync: comparing such a change with the note
  syncCompareText: 'ノートと比較',
  syncRefreshComparison: 'もう一度比較',
  syncCompareTitle: 'タイトル',
  syncCompareBody: 'テキスト',
  syncCompareSaved: '同期されなかった変更',
  syncCompareCurrent: '現在のノート',
  syncCompareSame: '同じ',
  syncCompareDifferent: '異なる',
  syncCompareEmpty: '空',
  syncCompareNoValue: 'テキストなし',
  syncCompareOriginalUnavailable: 'ノートはその後削除されました。',
  syncCompareLocalDescription: 'このデバイスのノートと比較しました。',
  syncCompareFailed: '変更を比較できませんでした',

  // Account and integrations
  settingsSignedOutDescription: 'ログインすると、ノートを同期したり、クラウドのAIを使ったりできます。',
  settingsIntegrations: '接続済みのサービス',
  settingsIntegrationsDescription: 'ノートの送信先のSlackやNotionなど',
  settingsIntegrationsManage: '管理',
  localAccountDataUnsent:
    'このアカウントには、このデバイスにしかないデータがあります。もう一度ログインして、先に同期または削除してください。',
  settingsAutomations: '自動処理',

  // About
  savedFiles: '保存したファイル',
  savedFilesDescription: '録音とファイルを保存しているフォルダ',
  openFolder: 'フォルダを開く',
  play: '遊ぶ',

  // Deleted notes
  noteTrash: {
    title: '削除したノート',
    description: '削除したノートは、しばらくごみ箱に残ってから完全に消えます。',
    show: '表示',
    hide: '隠す',
    empty: 'ごみ箱は空です',
    deletedOn: '{{date}}に削除',
    daysLeft: '残り{{days}}日',
    restore: '復元',
    deletePermanently: '完全に削除',
    deleteConfirmTitle: 'このノートを完全に削除しますか？',
    deleteConfirmDescription: 'ノートと録音、ファイルは復元できなくなります。',
    failed: 'うまくいきませんでした。もう一度お試しください。',
  },
};
