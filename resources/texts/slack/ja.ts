/*
 * Holds the Japanese wording for sending a note to Slack, from the connection through channel and
 * summary to the result. The keys are those of enSlack, which is imported as a type and leaves no
 * trace at runtime.
 */
import type { Translation } from '../text-table.ts';
import type { enSlack } from './en.ts';

/**
 * {{team}} sits in the middle of its sentence, between particles and without spaces: a team called
 * Design gives "SlackのDesignに接続しています". Moving the placeholder to the end, where English has it,
 * would break the grammar.
 */
export const jaSlack: Translation<typeof enSlack> = {
  shareToSlack: 'Slackで共有',
  dialogTitle: 'Slackで共有',
  connect: {
    description: 'Slackに接続すると、このノートをチャンネルに送れます。',
    button: 'Slackに接続',
    connecting: 'ブラウザで続けてください…',
    denied: 'アクセスが拒否されたため、Slackに接続しませんでした。',
    failed: 'Slackに接続できませんでした。もう一度お試しください。',
  },
  connectedTo: 'Slackの{{team}}に接続しています',
  disconnect: '接続を解除',
  channel: {
    label: 'チャンネル',
    loading: 'チャンネルを読み込み中…',
    loadFailed: 'チャンネルを読み込めませんでした。',
    empty: 'このSlackワークスペースには、送信できるチャンネルがありません。',
    placeholder: 'チャンネルを選択',
    privateBadge: '非公開',
  },
  summary: {
    label: '要約',
    regenerate: '書き直す',
    generating: '要約を書いています…',
    placeholder: 'ノートについて一言添える...',

    // why there is no summary; the message can be sent all the same
    noteNotFound: 'このノートはもうありません。',
    noContent: 'このノートには要約するものがまだありません。',
    generationFailed: '要約を書けませんでした。ご自分で書くこともできます。',
    extraAiOff: 'メッセージ用のAI要約は設定でオフになっています。ご自分で書くこともできます。',
    quotaExceeded: 'AIの利用上限に達しました。ご自分で要約を書くこともできます。',
  },
  cancel: 'キャンセル',
  send: '送信',
  sending: '送信中…',
  sendSuccess: 'Slackに送信しました',
  error: {
    notInChannel:
      'Orvoがまだこのチャンネルにいません。SlackでOrvoアプリを追加してから、もう一度お試しください。',
    notConnected: 'Slackの接続が切れています。もう一度接続してください。',
    channelNotFound: 'このチャンネルはもうありません。別のチャンネルを選んでください。',
    shareFailed: 'ノートへのリンクを作成できませんでした。もう一度お試しください。',
    generic: 'ノートをSlackに送れませんでした。もう一度お試しください。',
  },
};
