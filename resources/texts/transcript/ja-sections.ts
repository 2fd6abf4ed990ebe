/*
 * Supplies the Japanese wording for working on an existing transcript, from editing, playback and
 * export to repeated transcription, translation, search, timestamps and microphone trouble. It has
 * the same keys and the same nested warning group as the Italian sections table, so both can be
 * read by the same code. Unlike the two empty Japanese tables, it is typed with Translation rather
 * than GrowingTranslation. Values are fixed strings, some with names in double braces that are to
 * be replaced when the text is shown.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscriptSections } from './en-sections.ts';

/**
 * Word order differs from the Italian table, but the names in braces are identical and have to
 * stay so. With total 4, the replace message reads "4件を置換しました"; the counter word follows the
 * number directly, so the value should be the bare number. With current 3 and total 12, the match
 * counter reads "3 / 12". Deleting a section has two described outcomes: the plain one removes the
 * text, and the variant with audio also cuts the recording and adjusts later timestamps. The
 * retranscription warning says that manual corrections and translations are lost, so it has to
 * stay in step with what that action keeps.
 */
export const jaTranscriptSections: Translation<typeof enTranscriptSections> = {
  // editing and deleting sections
  editTranscript: '編集',
  doneEditing: '完了',
  playSection: 'この区間を再生',
  transcriptUpdated: '変更を保存しました',
  transcriptUpdateFailed: '保存に失敗しました',
  deleteEntry: '削除',
  deleteEntryDialogTitle: '文字起こしのこの区間を削除しますか？',
  deleteEntryDialogDescription: '選択したテキストが文字起こしから削除されます。この操作は元に戻せません。',
  deleteEntryWithAudio: 'この区間の音声も削除',
  deleteEntryWithAudioDescription: '録音の該当部分が削除され、後のタイムスタンプが調整されます。',
  deleteEntryConfirm: '削除',
  deleteEntryFailed: '削除に失敗しました',
  transcriptLineGone: '文字起こしのこの部分は変更されています。もう一度お試しください。',

  // playback and export
  audioLoading: '音声を読み込み中',
  recordingNotHereYet: 'この録音はまだこのデバイスにありません',
  playRecording: '録音を再生',
  pauseRecording: '録音を一時停止',
  changePlaybackSpeed: '再生速度を変更',
  exportRecording: '音声をダウンロード',
  exportRecordingDone: '録音を保存しました。',
  exportRecordingFailed: '録音を書き出せませんでした。',
  exportRecordingStopFirst: '録音中です。音声をダウンロードする前に録音を停止してください。',

  // transcribing and translating a saved recording again
  retranscribeAll: 'すべて再文字起こし',
  retranscribeConfirmTitle: '録音全体を再文字起こししますか？',
  retranscribeConfirmDescription:
    '保存済みの録音を最初から文字起こしし直し、今の文字起こしを置き換えます。手で直した内容と翻訳は残りません。',
  retranscribeConfirm: '再文字起こし',
  retranscribeRecordingMissing: 'このノートには再文字起こしする録音がありません',
  retranscribeFailed: '再文字起こしできませんでした',
  translatingTranscript: '文字起こしを翻訳しています…',
  translateTranscriptDone: '文字起こしを翻訳しました',
  translateTranscriptFailed: '文字起こしを翻訳できませんでした',
  translateTranscriptConfirmTitle: '文字起こしを翻訳しますか？',
  translateTranscriptConfirmDescription: 'このノートに保存済みの文字起こしも翻訳します。翻訳先: {{language}}',
  translateTranscriptConfirm: '翻訳',

  // search and replace
  searchPlaceholder: '文字起こしを検索...',
  noteSearchPlaceholder: 'ノートを検索...',
  searchNoResults: '結果なし',
  searchMatchCount: '{{current}} / {{total}}',
  searchTooltip: '検索',
  previousSearchMatch: '前の検索結果',
  nextSearchMatch: '次の検索結果',
  closeSearch: '検索を閉じる',
  toggleReplace: '検索と置換',
  replacePlaceholder: '置換後の文字列...',
  replaceAll: 'すべて置換',
  replaceAllDone: '{{total}}件を置換しました',
  replaceNoMatches: '置換するものがありません',
  replaceAllFailed: '置換に失敗しました',
  undoReplace: '元に戻す',
  undoReplaceFailed: '元に戻せませんでした',

  // the floating transcript panel
  panelDragHandle: 'ドラッグで文字起こしパネルを移動',
  popOutPanel: 'フローティングパネルとして表示',
  expandPanel: 'パネルを広げる',
  collapsePanel: 'パネルを折りたたむ',

  // timestamps
  timestampSlashLabel: 'タイムスタンプ',
  jumpToTimestamp: '{{time}} · クリックでこの位置に移動',
  timestampUnavailable: 'タイムスタンプは録音中または再生中に追加できます',
  addToNote: 'ノートにタイムスタンプを追加',
  addedToNote: 'ノートに追加しました',
  noteNotOpen: 'タイムスタンプを追加するにはノートを開いてください',

  // the microphone; the keys of the first section are the core's warning codes
  micWarning: {
    'mic-fallback': '選択したマイクが使用できないため、デフォルトのマイクで録音を続けます。',
    'mic-rerouted': 'システムの入力デバイスが変わりました。新しいマイクで録音を続けます。',
    'mic-reconnected': 'マイクが再接続されました。録音を続けます。',
    'mic-silent': 'マイクから音が検出されません。システム設定で入力デバイスを確認してください。',
    'system-audio-lost': 'システム音声のキャプチャが停止しました。マイクだけで録音を続けます。',
  },
  micDisconnectedTitle: 'マイクが切断されました',
  micDisconnectedDescription: '録音は無音のまま続いています。マイクが再接続されると自動で録音を再開します。',
  micDisconnectedWaitingFor: '待機中のマイク: {{device}}',
  micDisconnectedUseOther: '別のマイクを使う',
  micDisconnectedSwitchFailed: 'そのマイクを開けませんでした。別のマイクを選んでください。',
  micDisconnectedTag: 'マイク切断',
  micDisconnectedOpenAppHint: 'Orvoを開くと別のマイクを選べます。',
  micErrorNoAudio: 'マイクから音声が届きませんでした。入力デバイスを確認して、もう一度お試しください。',
};
