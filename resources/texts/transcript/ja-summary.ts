/*
 * Holds the Japanese wording around a note's summary: prompts, output language, keywords, chat and
 * usage limits, together with the messages of the speech engine and of failed recordings. Most
 * entries sit flat at the top level, while the model download and the summary sources are nested
 * objects, so their labels are reached through one more key. ja.ts spreads this table right after
 * the recording one, and the four tables that follow or precede it share the same flat key space.
 * A new top-level key here therefore has to differ from the keys of those tables, or one text
 * hides the other.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscriptSummary } from './en-summary.ts';

/**
 * Similar keys answer different situations, so check the case before merging texts. The three
 * blocked-recording messages each name the work that must end first, and the Windows microphone
 * text gives that system's own settings path where the general one points to the system settings.
 * Some texts differ from what the key suggests: contextSaved and contextSaveFailed speak of
 * keywords, and noSlidesFound speaks of slides without text. The key default is a reserved word,
 * which is fine as a property but needs a new name when destructured. With formats set to "mp3,
 * wav", the format error ends in 対応形式: mp3, wav.
 */
export const jaTranscriptSummary: Translation<typeof enTranscriptSummary> = {
  // making a summary, with or without an own prompt
  generateSummary: '要約を生成',
  regenerateSummary: '要約を再生成',
  summaryEmptyStateNoTranscript: '録音するかノートを書くと、ここで要約できます。',
  summaryEmptyStateWithTranscript: 'このノートは要約できます。',
  editPrompt: 'プロンプトを編集',
  editPromptTitle: '要約プロンプトを編集',
  editPromptDescription: '要約はこの指示に従います。',
  systemPrompt: 'システムプロンプト',
  userPrompt: 'ユーザープロンプト',
  savePrompt: 'プロンプトを保存',
  cancel: 'キャンセル',
  resetPrompt: 'デフォルトに戻す',
  default: 'デフォルト',
  customPrompt: 'カスタムプロンプト',
  execute: '実行',
  promptInput: 'プロンプト',
  customPromptDialogTitle: 'カスタムプロンプトで要約',
  customPromptDialogDescription: '要約に入れる内容と形式を説明してください。',
  customPromptPlaceholder: '例: 最初に決定事項、次に残った質問を挙げる...',
  customPromptHistory: '最近のプロンプト',
  noCustomPromptHistory: '使ったプロンプトがここに表示されます。',
  deleteCustomPromptHistoryItem: 'このプロンプトを削除',
  noNoteSelected: 'ノートが選択されていません',

  // states and errors of the speech engine, recordings, and uploads
  sttStartFailed: '音声エンジンを開始できませんでした',
  sttModelLoading: '音声モデルを読み込み中...',
  sttConnecting: '接続中...',
  sttRecording: '録音中',
  sttProcessing: '文字起こし中...',
  sttError: '音声エンジンで問題が発生しました',
  sttReady: '準備完了',
  audioUploadFailedGeneric: '音声をアップロードできませんでした。',
  audioUploadErrorGeneric: '音声のアップロード中にエラーが発生しました。',
  unsupportedAudioFormatWithFormats: 'この音声形式には対応していません。対応形式: {{formats}}',
  recordingStartFailed: '録音を開始できませんでした。もう一度お試しください。',
  recordingStopFailed: '録音を停止できませんでした。もう一度お試しください。',
  recordingInterrupted: '問題が発生したため録音が終わりました。それまでの録音はノートにあります。',
  recordingBlockedByDiarization: '話者の区別が終わると録音できます。',
  recordingBlockedByTranscription: '進行中の文字起こしが終わると録音できます。',
  recordingBlockedByBackgroundJob: 'バックグラウンドの作業が終わると録音できます。',
  systemAudioCaptureFailed: 'パソコンの音声を録音できませんでした。',
  ffmpegMissing:
    '音声の保存に必要なプログラム ffmpeg がありません。インストールしてからもう一度録音してください。',
  microphoneMissing: 'マイクが接続されていません。接続してからもう一度お試しください。',
  microphoneAccessFailed:
    'マイクを使えませんでした。システム設定でOrvoに許可されているか確認して、もう一度お試しください。',
  microphoneAccessFailedWindows:
    'マイクを使えませんでした。Windowsの設定 > プライバシーとセキュリティ > マイクで許可して、もう一度お試しください。',
  batteryWarningMessage:
    'このデバイスでの文字起こしはバッテリーを多く使います。長い録音のときは電源につないでください。',
  waitingForSpeechEnd: '文の終わりを待っています...',

  // output language, language search, and system settings
  outputLanguage: '出力言語',
  selectOutputLanguage: '出力言語を選択',
  sameAsTranscript: '文字起こしと同じ',
  german: 'ドイツ語',
  promptTranscriptHint: '文字起こしは自動でプロンプトに追加されます。',
  enterLanguage: '言語を入力...',
  generatingSummary: '要約を生成中...',
  searchLanguage: '言語を検索...',
  noLanguageFound: '言語が見つかりません',
  systemAudioPermissionTitle: 'Orvoにパソコンの音声の録音を許可してください',
  systemAudioPermissionMessage: 'パソコンから出る音を録音するには、システム設定での許可が必要です。',
  openSystemSettings: 'システム設定を開く',

  // summary failures and notices
  noTranscriptToSummarize: '要約する文字起こしがまだありません。',
  summarizeFailed: '要約の生成に失敗しました。',
  summaryAlreadyRunning: 'このノートはすでに要約中です。',
  recognizingSlideText: 'スライドを読み取り中...',
  slideTextNotFound: 'スライドにテキストが見つかりませんでした。',
  slideTextLanguageUnavailable:
    'このパソコンに{{language}}の文字認識がないため、スライドを読み取れませんでした。',
  summaryContentConflict: '要約がその間に編集されたため、新しい要約で置き換えませんでした。',
  summarizingWarning:
    '要約を生成しています。別の画面に移動しても、このノートに保存されます。完了するまでOrvoを起動したままにしてください。',
  summaryNotifyAction: '通知を受け取る',
  summaryNotifyAllowHint: '通知を許可すると、要約ができたときにお知らせします。',

  // keywords
  addContext: 'コンテキストを追加',
  keywords: 'キーワード',
  keywordsConfigured: 'キーワードを追加しました',
  keywordsNone: 'キーワードなし',
  keywordsTooltip: '名前や用語を追加すると、文字起こしがより正確になります',
  keywordsSettings: 'キーワード',
  keywordsDescription: '出てきそうな名前、用語、略語を追加すると、Orvoが正しく文字起こしします。',
  contextSettings: 'コンテキスト',
  contextDescription: 'この録音が何についてのものかをOrvoに伝えてください。',
  contextPlaceholder: '例: 人名、製品名、専門用語...',
  keywordPresets: 'ほかのノートのキーワード',
  noKeywordPresets: 'ほかのノートにはまだキーワードがありません。',
  extractFromSlides: 'スライドから取得',
  extracting: 'キーワードを取得中...',
  contextSaved: 'キーワードを保存しました',
  contextSaveFailed: 'キーワードを保存できませんでした',
  extractionSuccess: 'スライドからキーワードを追加しました',
  extractionFailed: 'スライドからキーワードを取得できませんでした',
  noSlidesFound: 'スライドにテキストが見つかりませんでした',

  // download of the AI model that runs on the device
  modelDownload: {
    title: 'デバイス用のAIモデルをダウンロード',
    subtitle: 'パソコンの中だけで要約やチャットができます。',
    bullet1: 'インターネット接続なしで使えます',
    bullet2: 'ノートはこのデバイスから出ません',
    startDownload: 'ダウンロード',
    completed: 'モデルの準備ができました。',
    error: 'モデルをダウンロードできませんでした。',
    retry: '再試行',
  },

  // sessions of a note's chat
  newChat: '新しいチャット',
  sessionList: 'チャット一覧',
  sessionListTooltip: 'チャットを表示',
  noSessions: 'まだチャットがありません',
  deleteSession: 'チャットを削除',
  confirmDeleteSession: 'このチャットを削除しますか？',
  sessionDeleted: 'チャットを削除しました',
  selectChatSession: 'チャットを選択',
  switchProviderFailed: 'モデルを切り替えられませんでした',

  // usage limits
  quotaDialogTitle: 'AIの利用上限に達しました',
  quotaDialogDescription: '今使えるAIの利用枠をすべて使いました。',
  quotaDialogTranscription: 'このデバイスでの録音と文字起こしは続けられます。',
  quotaDialogAiFeatures: '要約、チャット、翻訳は、利用枠がリセットされると再び使えます。',
  quotaDialogClose: '閉じる',
  aiQuotaNoticeTranslationRecording: 'リアルタイム翻訳を一時停止しました。録音は続いています。',
  aiQuotaNoticeTranslationStopped: 'この録音の一部は翻訳されませんでした。',
  aiQuotaNoticeMeetingNotes: 'Notetaker AIはこのノートの更新を続けられませんでした。',

  // sources of a summary, states of a chat
  context: {
    all: 'すべての内容',
    none: '選択なし',
    selected: '選択済み',
    transcript: '文字起こし',
    memo: 'メモ',
    slide: 'スライド',
    meeting_notes: 'ノート',
  },
  chatAborted: '回答を停止しました',
  editMessage: 'メッセージを編集',
  thinking: '思考中…',
  localModelWarning: 'このデバイスのモデルは、速度や正確さが劣ることがあります。',

  // summary templates
  template: 'テンプレート',
  summaryTemplateDefault: 'デフォルト',
  summaryTemplateSlide: 'スライド',
  summaryTemplateCustom: 'カスタム',
};
