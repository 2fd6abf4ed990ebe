/*
 * Holds the Japanese wording for the general parts of the app, under the same keys as the English
 * table, from shared words and microphone choice to updates, usage and agent apps. It has no
 * functions, and jaCommon spreads it first, which puts its keys at the top level there. The
 * enGeneral import is needed both for its type and for its value: workspaceUx takes its English
 * texts from it as the module loads. en-general.ts must therefore have been evaluated by then, so
 * an import from there back to this module could break loading.
 */
import type { Translation } from '../text-table.ts';
import { enGeneral } from './en-general.ts';

/**
 * Japanese word order moves the placeholders, often to the start, but their names must stay as
 * they are. Particles and counters are joined to them without a space, so the values should be
 * bare: place "example" gives "exampleから画像を読み込む", and minFileCount 2 gives "2個以上のファイル…". Days 2
 * and hours 3 make "2日3時間", and as {{duration}} in usageResetsIn that reads "2日3時間後にリセット". In
 * workspaceUx, chooseNoteChannel has to follow the spread to replace the English text. The copy is
 * shallow, so any object nested in the English group would be shared with it, not duplicated.
 * close and dismiss have the same wording here but remain separate keys.
 */
export const jaGeneral: Translation<typeof enGeneral> = {
  // Shared words and general notices
  cancel: 'キャンセル',
  close: '閉じる',
  closeError: 'このメッセージを閉じる',
  confirm: 'OK',
  completed: '完了',
  delete: '削除',
  dismiss: '閉じる',
  more: 'その他',
  retry: '再試行',
  save: '保存',
  saving: '保存中...',
  starting: '開始中...',
  loading: '読み込み中...',
  title: 'タイトル',
  untitled: '無題',
  language: '言語',
  selectModel: 'モデルを選択',
  continueResponse: '回答を続ける',
  editedAgo: '{{time}}に編集',
  errorOccurred: '問題が発生しました。もう一度お試しください。',
  loadPictureFrom: '{{place}}から画像を読み込む',
  failedToLoad: '内容を読み込めませんでした',
  onlyLetters:
    'このテキストは書かれたとおりに表示できません。ここでは内容を読んでコピーできますが、変更はできません。',
  serverErrorDescription: 'サーバーが応答できませんでした。しばらくしてからもう一度お試しください。',
  unknownError: '不明なエラー',
  unexpectedError: '問題が発生しました',
  unexpectedErrorDescription:
    'この画面を表示できませんでした。もう一度お試しください。続く場合はOrvoを再起動してください。',
  localModelTextTooLong:
    'このパソコンのモデルにはテキストが長すぎます。別のモデルを選ぶか、テキストを減らしてください。',
  modelServerAway:
    'このモデルのサーバーが応答しません。サーバーが動いていて、ここから接続できるか確認してください。',
  modelServerRefusedKey:
    'このモデルのサーバーがAPIキーを受け付けませんでした。期限が切れている可能性があります。設定で新しいキーを入力してください。',
  localModelReplyEndless:
    'このコンピューターのモデルは文章を終えられませんでした。もう一度試すか、別のモデルを選んでください。',
  localModelStopped:
    'このパソコンのモデルが停止しました。メモリ不足の可能性があります。ほかのプログラムを閉じるか、別のモデルを選んで、もう一度お試しください。',
  modelRequired: 'モデルが必要です。先にモデルを選ぶかダウンロードしてください。',
  signOutServerPending:
    'このデバイスではログアウトしました。サーバーに接続でき次第、サーバー側のログアウトも完了します。',
  deleteChatConfirm: 'このチャットを削除しますか？',
  deleteChatConfirmDescription: '会話全体が削除されます。この操作は元に戻せません。',
  squareZabbleGame: 'Zabbleゲーム',

  // Microphone
  microphone: 'マイク',
  selectMicrophone: 'マイクを選択',
  defaultMicrophone: 'デフォルトのマイク',
  defaultMicrophoneWithName: 'デフォルト（{{name}}）',
  loadingDevices: 'マイクを探しています...',
  noMicrophonesFound: 'マイクが見つかりません',
  microphoneNotConnected: '{{name}}（未接続）',
  muteMicrophone: 'マイクオフ',
  // The banner shows what stands between double asterisks in bold.
  micModeBannerTitle: 'もっと聞き取りやすい録音に',
  micModeBannerDescription:
    '録音中にメニューバーの**マイクモード**を開いて**標準**を選ぶと、部屋の全員の声が入ります。',

  // Floating recording chip, countdown and preview
  recordingChipAutoLanguage: '言語を自動検出',
  recordingChipComputerAudioLabel: 'パソコンの音声',
  recordingChipSpeakersLabel: '話者',
  recordingChipMeetingStartsIn: '{{seconds}}秒後にこの会議の録音を開始',
  recordingChipStartsIn: '{{seconds}}秒後に録音を開始',
  recordingChipStartHeld: '選択を待っています',
  recordingChipStarting: '開始中…',
  recordingChipStarted: '録音中',
  recordingChipOpenApp: 'Orvoを開く',
  recordingChipSettingFixed: '録音中は変更できません',
  recordingChipSettingOn: 'オン',
  recordingChipSettingOff: 'オフ',
  recordingChipSpeakerLabel: '話者{{number}}',

  // Media in a note
  editorMedia: {
    addImage: '画像を追加',
    addVideo: '動画を追加',
    addAudioFile: '音声ファイルを追加',
    addFile: 'ファイルを追加',
    uploadFailed: 'ファイルを追加できませんでした',
    downloadFailed: 'ファイルを保存できませんでした',
    fileTooLarge: 'サイズが大きすぎます: {{files}}。上限は{{maxFileSize}}です。',
    invalidFileSize: '次のファイルのサイズを確認できませんでした: {{files}}',
    invalidFileType: 'この種類のファイルはここに追加できません: {{files}}',
    tooFewFiles: '{{minFileCount}}個以上のファイルを追加してください（ファイルの種類: {{fileType}}）',
    tooManyFiles: '一度に追加できるのは{{maxFileCount}}個までです',
    tooManyFilesForType: '一度に追加できるのは{{maxFileCount}}個までです（ファイルの種類: {{fileType}}）',
  },

  // Updates and what's new
  updateDownloading: 'アップデートをダウンロード中…',
  updateDownloadingVersion: 'Orvo {{version}}をダウンロード中…',
  updateDownloadingPercent: 'ダウンロード中… {{percent}}%',
  updateReadyTitle: 'Orvo {{version}}の準備ができました',
  updateReadyTitleNoVersion: 'アップデートの準備ができました',
  updateReadyDescription: 'Orvoを再起動するとインストールされます。',
  updateReadyStatus: 'バージョン{{version}}の準備ができました',
  updateRestartNow: '今すぐ再起動',
  updateRestartToUpdate: '再起動してアップデート',
  updateRestartWhileRecording: '録音が終わると再起動できます',
  updateBannerTitle: 'Orvo {{version}}をインストールできます',
  updateCheckForUpdates: 'アップデートを確認',
  updateChecking: 'アップデートを確認中…',
  updateCheckFailed: 'アップデートを確認できませんでした',
  updateTryAgain: '再試行',
  updateUpToDate: 'Orvoは最新です',
  updateSettingsLabel: 'アップデート',
  updateSettingsDescription: 'お使いのバージョンは{{version}}です',
  updateWhatsNew: '新機能',
  updatedToVersion: 'Orvoがバージョン{{version}}になりました',
  whatsNewTitle: 'Orvoの新機能',
  whatsNewLoading: 'リリースノートを読み込み中…',
  whatsNewUnavailable: '現在、リリースノートを表示できません。',
  whatsNewVersionTitle: 'バージョン{{version}}',
  whatsNewView: '見る',
  // Headings of a release note's sections
  whatsNewAdded: '新機能',
  whatsNewImproved: '改善',
  whatsNewFixed: '修正',

  // Usage quota
  usage: '利用状況',
  aiUsage: 'AIの利用状況',
  cloudTranscription: 'クラウド文字起こし',
  usageRemaining: '残り{{percentage}}%',
  usageLessThanOneRemaining: '残り1%未満',
  usageUnavailable: '利用できません',
  unlimited: '無制限',
  localTranscriptionUnlimited: 'パソコンでの文字起こしは無制限です',
  usageResetsIn: '{{duration}}後にリセット',
  usageResetsSoon: '1分以内にリセット',
  usageDurationDaysHours: '{{days}}日{{hours}}時間',
  usageDurationHoursMinutes: '{{hours}}時間{{minutes}}分',
  usageDurationMinutes: '{{minutes}}分',
  usageLoadError: '利用状況を読み込めませんでした。もう一度お試しください',
  usageRetry: '再試行',
  signInForTranscription: '利用するにはログインしてください',

  // New layout of an installed speech model
  modelMigration: {
    title: '音声モデルの新しいバージョンがあります',
    description:
      'このデバイスで音声をテキストにするために必要です。ダウンロードすると古いバージョンと置き換わります。',
    damaged: '音声モデルが破損していました。もう一度ダウンロードするまでは、小さいモデルで文字起こしします。',
    downloadNow: '今すぐダウンロード',
    downloadLater: 'あとで',
    downloading: '音声モデルをダウンロード中...',
    downloadComplete: '音声モデルの準備ができました',
    downloadFailed:
      '音声モデルをダウンロードできませんでした。インターネット接続を確認して、もう一度お試しください。',
    recordingActive: '録音が終わると音声モデルをダウンロードできます。',
  },

  // Team workspaces
  workspaceUx: {
    // Still in English, except for the text below.
    ...enGeneral.workspaceUx,
    chooseNoteChannel: 'ノートを保存するチャンネルを選択してください。チャンネルのメンバーと共有されます。',
  },
  workspacePrompts: {
    title: '要約プロンプト',
    description: '{{name}}の全員が、これらのプロンプトでノートを要約できます。',
    common: 'ワークスペースで共有',
  },

  // Introduction of agent apps
  agentAppsIntroTitle: 'AIアプリでノートを活用しましょう',
  agentAppsIntroBody:
    'いつもの作業場所から、会議について質問したり要約を使い回したりできます。設定でいつでもオフにできます。',
  agentAppsIntroNext: '許可',
  agentAppsIntroLater: '今はしない',
  agentAppsIntroDone: '完了',
  agentAppsIntroDoneTitle: '接続しました',
  agentAppsIntroDoneOne: '{{app}}がノートを使えるようになりました。何か聞いてみましょう。',
  agentAppsIntroDoneMany: 'AIアプリがノートを使えるようになりました。どれかに何か聞いてみましょう。',
  agentAppsIntroClaudeRestart: 'Claudeを開いている場合は、一度再起動してください。',
  agentAppsIntroAntigravityHint:
    'Antigravityがノートを読む前に確認することがあります。許可を選んでください。',
  agentAppsIntroOffer: 'Orvoのノートを読めるようになりました。何をお調べしましょうか？',
  // Requests to try out in an agent app
  agentAppsTryDecisions: '前回の会議で何が決まった？',
  agentAppsTryTasks: '今週のノートからやることを一覧にして',
  agentAppsTryDraft: '今日の会議のお礼とまとめのメールを下書きして',
};
