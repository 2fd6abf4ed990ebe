/*
 * Supplies the Japanese wording for separating speakers, naming them, setting summary options and
 * picking the GPU for speech recognition. It is a plain constant without logic: the table is built
 * once when the module loads, and ja.ts spreads it into the larger Japanese table, so its keys end
 * up beside those of the other sections. Both imports are type-only and vanish at run time, which
 * means the English table serves as the model for the keys but is not loaded from here. Names in
 * double braces are slots for values, and the sentences are written around them.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscriptSpeakers } from './en-speakers.ts';

/**
 * Keep the slot names when rewording: number 2 turns the speaker label into 話者2, and progress 40
 * gives 40%, since the percent sign is already in the text. The particles を and の can follow a
 * device or person name directly, as they do not change with the word before them. The three
 * upload texts cover separate cases: a separated transcript asks for separation on, an unseparated
 * one for off, and a partly separated one sends the user to a new note. One confirm text promises
 * a full split, the other to fill in missing speakers.
 */
export const jaTranscriptSpeakers: Translation<typeof enTranscriptSpeakers> = {
  // cloud transcription and speaker separation
  diarization: '話者を分ける',
  diarizationDescription: '誰が何を話したかが文字起こしに表示されます',
  diarizationClear: '話者を分けない',
  diarizationClearDescription: '誰が何を話したかは文字起こしに表示されません',
  recordingOptionsTranscription: '文字起こし',
  cloudTranscription: 'クラウド文字起こし',
  cloudTranscriptionDescription: 'より速く正確に文字起こしします。そのために音声をクラウドに送ります。',
  cloudTranscriptionIntelMacOnly: 'Intelプロセッサ搭載のMacでは、クラウドでのみ文字起こしします。',
  cloudTranscriptionAlwaysOn: '常にオン',
  chatgptTranscription: 'ChatGPTで文字起こし',
  chatgptTranscriptionDescription: 'ChatGPTアカウントを使って録音を文字起こしします',
  cloudTranscriptionLoginRequired: 'クラウド文字起こしを使うにはログインしてください。',
  diarizationInitializing: '話者を分ける準備中...',
  diarizationFinalizing: '話者の区別を仕上げ中...',

  // speakers, and separating them in a saved transcript
  speaker: '話者{{number}}',
  renameSpeaker: '話者の名前を変更',
  renameSpeakerScope: '新しい名前はノート全体に適用されます。',
  resetSpeakerName: '名前をリセット',
  speakerRenameFailed: '話者の名前を変更できませんでした',
  speakerSuggestionChip: '候補',
  speakerSuggestionAccept: 'この名前を使う',
  speakerSuggestionDismiss: 'この名前を使わない',
  speakerAutoRecognized: '認識済み',
  speakerAutoRecognizedTooltip: 'Orvoが声でこの話者を認識しました',
  speakerRenameSearchPlaceholder: '名前を検索または入力...',
  speakerRenameSuggestionGroup: '候補',
  speakerRenameVoiceMatch: '声が一致',
  speakerRenameProfilesGroup: '話者プロフィール',
  speakerRenameMeBadge: '自分',
  speakerRenameCreateProfile: '{{name}}の話者プロフィールを作成',
  speakerRenameThisNoteOnly: 'このノートだけでこの名前を使う',
  speakerRenameManageProfiles: '話者プロフィールを管理',
  diarizationError: '話者を分けられませんでした',
  diarizationBatteryWarning: '話者を分けるとバッテリーを多く使います。',
  diarizationLockedOn: 'この文字起こしはすでに話者ごとに分かれています。',
  diarizationLockedOff: 'この文字起こしは話者を分けずに作成されました。',
  diarizationUploadRequiresDiarized:
    'このノートの文字起こしは話者ごとに分かれています。この音声を追加するには、話者を分ける設定をオンにしてください。',
  diarizationUploadRequiresStandard:
    'このノートの文字起こしは話者ごとに分かれていません。この音声を追加するには、話者を分ける設定をオフにしてください。',
  diarizationLockedMixed:
    'このノートの文字起こしは一部だけが話者ごとに分かれているため、音声を追加できません。新しいノートに追加してください。',
  diarizeTranscript: '話者を分ける',
  diarizeTranscriptRunning: '話者を分けています {{progress}}%',
  diarizeTranscriptConfirmTitle: 'この文字起こしを話者ごとに分けますか？',
  diarizeTranscriptConfirmDescription:
    '保存済みの録音から話者を認識し、文字起こしを話者ごとに分けます。テキストはそのまま残し、複数人の発話が混ざった長い区間だけ再文字起こしします。',
  diarizeSpeakerlessConfirmDescription: '保存済みの録音から話者を認識し、足りない話者を補います。',
  diarizeTranscriptDone: '話者ごとに分けました',
  diarizeTranscriptRecordingMissing: 'このノートには話者を認識できる録音がありません',
  transcriptionRestartRequired: '音声エンジンが応答しません。Orvoを再起動してからもう一度お試しください。',

  // options of a summary
  addInstruction: '指示を追加',
  additionalInstructionPlaceholder: '具体的な指示を追加...',
  summaryOptions: '要約のオプション',
  summaryModeLabel: 'テンプレート',
  summaryContextLabel: '参照する内容',
  summaryModelLabel: 'モデル',

  // notes beside a running recording, and speaking shares
  collectingAudio: '聞いています...',
  processingRemainingAudio: '残りの音声を処理中...',
  speakerRecognitionAccuracyInfo: '話者が正しく認識されないことがあります。',
  recordingConsentNotice: '録音していることを全員に伝えてください。',
  speakerShare: '話者ごとの発話の割合',
  generateSpeakerSummaries: '話者ごとに要約',
  speakerSummariesGenerating: '話者ごとに要約中...',
  regenerateSpeakerSummaries: 'もう一度話者ごとに要約',
  speakerSummariesFailed: '話者ごとに要約できませんでした',

  // choosing the GPU, and its failures
  gpuDevice: 'GPU',
  gpuDeviceAuto: '自動',
  gpuDeviceAutoDescription: 'Orvoが最適なGPUを選びます',
  gpuDeviceDescription: '音声認識に使うGPU',
  gpuInitTrying: '{{deviceName}}を試しています...',
  gpuInitFailed: 'GPUの初期化に失敗しました',
  gpuInitFailedDescription:
    'このGPUでは音声認識を開始できませんでした。別のGPUを試すか、Orvoに任せてください。',
  gpuInitAllFailed: 'どのGPUも初期化できませんでした',
  gpuInitAllFailedDescription:
    '利用できるGPUをすべて試しましたが、初期化できませんでした。このシステムでは音声認識が動かない可能性があります。',
  gpuInitAllFailedDetail: '次のデバイスを試しました:',
  gpuErrorReportTitle: 'GPUエラーレポート',
  gpuErrorCopyReport: 'エラーレポートをコピー',
  gpuErrorReportCopied: 'エラーレポートをクリップボードにコピーしました',
  gpuErrorReportFeedback: 'このレポートをイシューとして送っていただければ調査します:',
  gpuErrorFeedbackLink: 'フィードバックを送る',
  gpuErrorTryAnother: '別のGPUを試す',
  gpuErrorUseAuto: '自動モードを使う',
};
