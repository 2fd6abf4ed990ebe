/*
 * Holds the Japanese wording for dialogs about leftover account data, older keywords, a failed
 * start, locked sign-in storage and quitting with unsaved work. Each dialog is a nested group with
 * its own button texts, so changing one cancel or close leaves the others alone. The group names
 * become top-level keys of jaCommon.
 */
import type { Translation } from '../text-table.ts';
import type { enCoreDialogs } from './en-dialogs.ts';

/**
 * Several texts make promises that must stay true to the behaviour, such as the disclosure that
 * logs include the signed-in email address, or that quitting while recording stops and saves it.
 * unsavedText has two ways to leave without saving, quit and signOut, because the same question
 * also serves signing out.
 */
export const jaCoreDialogs: Translation<typeof enCoreDialogs> = {
  localAccountData: {
    title: 'このデバイスのアカウントデータ',
    description:
      'ログアウトしたアカウントのノートは、このデバイスに残っています。ここで削除できます。クラウドに同期したノートはクラウドに残ります。',
    action: 'このデバイスから削除',
    removed: 'アカウントのデータをこのデバイスから削除しました',
    failed: 'アカウントのデータを削除できませんでした。まだ同期されていないノートがある可能性があります。',
    confirm:
      'アカウントのノート、録音、ファイルをこのデバイスから削除します。クラウドに同期されていない内容は失われます。',
    cancel: 'キャンセル',
  },
  legacyKeywordRecovery: {
    title: '以前のキーワードを取り込む',
    restored: '以前のキーワードを取り込みました',
    missing: 'このノートには以前のキーワードがありません',
    failed: '以前のキーワードを取り込めませんでした',
    detail:
      '以前のバージョンのOrvoが、このノートのキーワードをこのデバイスに保存しています。このアカウントのものである場合だけ取り込んでください。',
    account: 'アカウント',
    note: 'ノート',
    device: 'このデバイス',
    cancel: 'キャンセル',
    import: '取り込む',
  },
  startupLogs: {
    title: 'Orvoを起動できませんでした',
    detail: 'ノートはこのデバイスに残っています。Orvoを再起動し、問題が続く場合はログを送信してください。',
    disclosure: 'ログは原因を調べるために使います。技術情報と、ログイン中のメールアドレスが含まれます。',
    close: '閉じる',
    send: 'ログを送信',
    update: 'Orvoを更新',
    sent: 'ログを送信しました。ありがとうございます。',
    failed: 'ログを送信できませんでした',
    failureDetail: '接続を確認してから、Orvoを再起動して送信してください。',
    updatingTitle: 'Orvoの更新',
    updatingMessage: 'アップデートをインストールしています…',
    updatingDetail: '完了するとOrvoが自動で再起動します。',
  },
  authStorageStartup: {
    title: 'ログイン情報を開けません',
    message: 'アカウントはこのデバイスに保存されていますが、ロックを解除できません。',
    detail:
      'システムのパスワード保管庫のロックを解除してから、もう一度お試しください。ノートに影響はありません。',
    retry: '再試行',
    close: 'Orvoを終了',
  },

  // Asked before quitting while a text isn't saved
  unsavedText: {
    message: 'テキストの一部を保存できませんでした',
    detail:
      'ディスクがいっぱいの可能性があります。空き容量を増やすか、テキストを別の場所にファイルとして保存してください。',
    saveAsFile: 'ファイルとして保存…',
    quit: '保存せずに終了',
    signOut: '保存せずにログアウト',
    goBack: '戻る',
    untitled: '無題のノート',
  },
  quitWhileRecording: {
    message: 'まだ録音中です',
    detail: '終了すると、Orvoは録音を停止して保存します。',
    goOn: '録音を続ける',
    quit: '停止して終了',
  },
};
