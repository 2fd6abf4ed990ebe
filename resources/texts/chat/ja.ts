/*
 * Provides the Japanese side of the chat vocabulary: labels, hints, statuses, questions before a
 * risky step, and explanations when something fails. Callers pick an entry by key and, where the
 * value has a double-brace slot, replace the slot with a runtime value such as a service name or a
 * count. The object's type is derived from enChat, so the English table sets the keys and the
 * nesting that this one follows. Nothing here runs or changes state, and the imports vanish when
 * types are stripped.
 */
import type { Translation } from '../text-table.ts';
import type { enChat } from './en.ts';

/**
 * Japanese word order often puts the slot first, so text can't be built by appending a value to a
 * fixed prefix: actionConnect with name = Gmail becomes "Gmailに接続", and thoughtFor with seconds =
 * 5 becomes "5秒考えました". No plural forms are needed, because actionShowMore uses the counter 件 for
 * one item or many. Google Calendar is written Googleカレンダー in the service name, the open and
 * opened labels and the compose tool, so a change of spelling has to reach all of them. Status
 * labels are short, while toolDenied is a full sentence ending in 。 and is not interchangeable
 * with actionStatusDenied.
 */
export const jaChat: Translation<typeof enChat> = {
  // chats and wiki chats
  title: 'チャット',
  newChat: '新しいチャット',
  newWikiChat: '新しいWikiチャット',
  askWiki: 'Wikiに質問',
  wikiChat: 'Wikiチャット',
  wikiMode: 'Wiki',
  wikiEmptyTitle: '何を知りたいですか？',
  wikiEmptyDescription: 'ノートから作ったWikiをもとに、Orvoがお答えします。',
  wikiPlaceholder: 'Wikiに質問...',
  wikiArchive: 'Wikiに保存',
  wikiArchiveRequest: 'この回答をWikiに保存して。',

  // composer and empty chat
  placeholder: 'ノートについて質問...',
  emptyTitle: '何を知りたいですか？',
  emptyDescription: 'ノートについて質問してください。質問にノートや画像を添えられます。',

  // states of an answer
  thinking: '思考中…',
  wikiSearching: 'Wikiを検索中…',
  loadingConversation: 'チャットを読み込み中…',
  responseStopped: '回答を停止しました',
  answerFinished: '回答が完了しました',
  scrollToLatest: '最新のメッセージへ移動',
  wikiArchived: 'Wikiに保存しました',

  // what can be done with an answer or a chat
  copy: 'コピー',
  copied: 'コピーしました',
  regenerate: '回答を再生成',
  retry: '再試行',
  delete: '削除',
  deleteConfirm: 'このチャットを削除しますか？',
  deleteConfirmDescription: '会話全体が削除されます。この操作は元に戻せません。',
  dismiss: '閉じる',

  // recent chats
  noRecentChats: 'まだチャットがありません',
  recentChats: '最近のチャット',
  justNow: 'たった今',

  // notes and images attached to a question
  attachNotes: 'ノートを追加',
  attachSearchPlaceholder: 'ノートを検索...',
  attachNoNotes: 'ノートが見つかりません',
  attachRemove: 'ノートを外す',
  imageRemove: '画像を外す',
  imageEnlarge: '画像を拡大',
  imagesUnsupportedModel: 'このモデルは画像を読めません。画像を外すか、別のモデルを選んでください。',
  attachFolder: 'このフォルダのノートをすべて追加',
  detachFolder: 'このフォルダのノートをすべて外す',

  // models that can't use connected tools
  mcpUnsupportedModelHint: 'このモデルは接続済みのツールを使えません。',
  mcpSwitchToOrvoModel: 'Orvoのモデルに切り替える',

  // approving what a chat wants to do, and connecting services
  toolDeny: '拒否',
  apiCallBody: 'リクエストの内容',
  apiCallKeyNeeded: '{{name}}にはAPIキーが必要です。キーはこのデバイスに保存し、{{host}}だけに送ります。',
  apiCallKeyPlaceholder: '{{name}}のAPIキー',
  apiCallGetKey: 'APIキーを取得',
  apiCallSaveAndRun: '保存して実行',
  apiCallKeySaveFailed: 'APIキーを保存できませんでした。確認して、もう一度お試しください。',
  apiKeyInMessage: 'メッセージにAPIキーが含まれています。送信するにはキーを消してください。',
  actionConnect: '{{name}}に接続',
  actionConnectShort: '接続',
  actionStatusNeedsConnect: '未接続',
  actionStatusNeedsSignIn: 'ログインが必要',
  actionStatusSigningIn: 'ログイン中…',
  actionStatusConnected: '接続済み',
  actionSignInWaiting: 'ブラウザで続けてください…',
  actionSignInReopen: 'ブラウザをもう一度開く',
  actionCancel: 'キャンセル',
  actionChooseService: '接続するサービスを選択',
  actionShowMore: 'あと{{count}}件表示',
  actionContinueAfterConnect: '{{name}}に接続しました。続けてください。',
  actionStatusDraft: '下書き',
  actionOpenedGmail: 'Gmailで開きました',
  actionOpenedCalendar: 'Googleカレンダーで開きました',
  actionReopen: 'もう一度開く',
  serviceGmail: 'Gmail',
  serviceGoogleCalendar: 'Googleカレンダー',
  draftBody: '内容',
  actionStatusNeedsApproval: '承認が必要です',
  actionStatusRunning: '実行中…',
  actionStatusDone: '完了',
  actionStatusDenied: '拒否しました',
  actionStatusFailed: '失敗',
  approvalRunIn: '{{service}}で実行',
  cliAllowTitle: 'Orvoに{{program}}の使用を許可しますか？',
  cliAllowDescription:
    'Orvoはこのパソコンで、お使いのファイルやアカウントへのアクセス権を使って{{program}}を実行します。',
  cliAllowAndRun: '許可して実行',
  approvalSendSlack: 'Slackに送信',
  approvalChannel: 'チャンネル',
  approvalMessage: 'メッセージ',
  approvalFieldTitle: 'タイトル',
  approvalFieldBody: '内容',
  draftOpenGmail: 'Gmailで開く',
  draftOpenCalendar: 'Googleカレンダーで開く',
  toolOutputTooLarge: '結果が長すぎて表示できませんでした。',

  // tools of the chat, and the notes an answer came from
  chatToolSearchNotes: 'ノートを検索',
  chatSources: '参照元',
  chatSourceDeleted: '削除済み',
  chatToolListNotes: 'ノートの一覧を取得',
  chatToolReadNote: 'ノートを読む',
  chatToolFindTools: 'ツールを探す',
  chatToolFindConnections: '接続先を探す',
  chatToolFindPlugins: 'プラグインを探す',
  chatToolComposeGmail: 'Gmailでメールを書く',
  chatToolComposeCalendarEvent: 'Googleカレンダーに予定を書く',
  automationCreate: '自動処理を作成',
  chatToolSlackListChannels: 'Slackチャンネルの一覧を取得',
  chatToolSlackShareNote: 'ノートをSlackで共有',
  toolDenied: '拒否しました。',

  // failures
  responseTooLarge: '回答が長くなりすぎました。短い回答を頼んでみてください。',
  codexModelUnavailable: 'お使いのCodexアカウントではこのモデルを使えません。別のモデルを選んでください。',
  loadChatFailed: 'このチャットを読み込めませんでした。',
  loadChatsFailed: 'チャットを読み込めませんでした。',
  createChatFailed: '新しいチャットを始められませんでした。',
  deleteChatFailed: 'このチャットを削除できませんでした。',
  updateChatFailed: 'このチャットを変更できませんでした。',
  legacyChatReadonly: 'この古いチャットは読むことしかできません。続けるには新しいチャットを始めてください。',
  wikiBuilding: 'Wikiを作成中です。終わってからもう一度お試しください。',
  wikiBusy: 'Wikiが別の質問に答えています。しばらくしてからもう一度お試しください。',
  wikiModelMissing: '先にWikiのモデルを選んでください。',
  workspaceChatModelUnsupported:
    'このモデルはワークスペースのチャットで回答できません。別のモデルを選んでください。',
  responseFailed: '回答を得られませんでした。もう一度お試しください。',
  responseFailedNetwork: '回答を得られませんでした。インターネット接続を確認して、もう一度お試しください。',

  // reasoning and sending
  thoughtBriefly: '少し考えました',
  thoughtFor: '{{seconds}}秒考えました',
  send: '送信',
  stop: '停止',

  // opening a link of an answer
  externalLink: {
    title: 'このリンクを開きますか？',
    description: 'Orvoの外のページに移動します。',
    copy: 'リンクをコピー',
    open: 'リンクを開く',
    close: '閉じる',
  },

  // code, files, diagrams, and tables inside an answer
  streamdown: {
    copyCode: 'コードをコピー',
    downloadFile: 'ファイルをダウンロード',
    downloadImage: '画像をダウンロード',
    imageNotAvailable: '画像を表示できません',
    diagram: '図',
    viewFullscreen: '全画面で見る',
    exitFullscreen: '全画面を終了',
    downloadDiagram: '図をダウンロード',
    downloadDiagramAs: '図を{{format}}でダウンロード',
    copyTable: '表をコピー',
    copyTableAs: '表を{{format}}でコピー',
    downloadTable: '表をダウンロード',
    downloadTableAs: '表を{{format}}でダウンロード',
  },
};
