/*
 * Supplies the Traditional Chinese wording for working with a finished or running transcript:
 * editing, playback, transcribing again, translation, search, the floating panel, timestamps and
 * microphone trouble. It is plain data with no logic; zh-Hant.ts spreads it into the whole
 * transcript table, so the keys here share one flat namespace with the tables beside it. The shape
 * comes from the English sections through the type, while the words in double braces are slots
 * that have to be filled before the text is shown.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscriptSections } from './en-sections.ts';

/**
 * Keep slot names such as {{current}}, {{total}}, {{language}}, {{time}} and {{device}} exactly as
 * written when rewording, since they are ordinary characters inside a string. With current 2 and
 * total 5, searchMatchCount reads 第 2 / 5 個. The codes under micWarning are lookup keys, not text,
 * so translate their values and leave the keys alone. The confirmation for transcribing again has
 * to keep saying that edits and translations are lost, because that is what the user agrees to.
 */
export const zhHantTranscriptSections: Translation<typeof enTranscriptSections> = {
  // editing and deleting sections
  editTranscript: '編輯',
  doneEditing: '完成',
  playSection: '播放此段',
  transcriptUpdated: '變更已儲存',
  transcriptUpdateFailed: '儲存失敗',
  deleteEntry: '刪除',
  deleteEntryDialogTitle: '要刪除這段逐字稿嗎？',
  deleteEntryDialogDescription: '所選文字會從逐字稿中移除。此操作無法復原。',
  deleteEntryWithAudio: '同時刪除此段音訊',
  deleteEntryWithAudioDescription: '會移除錄音中對應的部分，並調整之後的時間戳記。',
  deleteEntryConfirm: '刪除',
  deleteEntryFailed: '刪除失敗',
  transcriptLineGone: '這部分逐字稿已有變化，請再試一次。',

  // playback and export
  audioLoading: '正在載入音訊',
  recordingNotHereYet: '此錄音還不在此裝置上',
  playRecording: '播放錄音',
  pauseRecording: '暫停錄音',
  changePlaybackSpeed: '變更播放速度',
  exportRecording: '下載音訊',
  exportRecordingDone: '錄音已儲存。',
  exportRecordingFailed: '無法匯出錄音。',
  exportRecordingStopFirst: '正在錄音，請先停止錄音再下載音訊。',

  // transcribing and translating a saved recording again
  retranscribeAll: '全部重新轉寫',
  retranscribeConfirmTitle: '要重新轉寫整段錄音嗎？',
  retranscribeConfirmDescription:
    'Orvo 會從頭重新轉寫已儲存的錄音，並取代目前的逐字稿。你的修改和翻譯不會保留。',
  retranscribeConfirm: '重新轉寫',
  retranscribeRecordingMissing: '此筆記沒有可重新轉寫的錄音',
  retranscribeFailed: '無法重新轉寫',
  translatingTranscript: '正在翻譯逐字稿…',
  translateTranscriptDone: '逐字稿已翻譯',
  translateTranscriptFailed: '無法翻譯逐字稿',
  translateTranscriptConfirmTitle: '要翻譯逐字稿嗎？',
  translateTranscriptConfirmDescription: '同時翻譯此筆記中已儲存的逐字稿。翻譯語言：{{language}}',
  translateTranscriptConfirm: '翻譯',

  // search and replace
  searchPlaceholder: '搜尋逐字稿...',
  noteSearchPlaceholder: '搜尋筆記...',
  searchNoResults: '沒有結果',
  searchMatchCount: '第 {{current}} / {{total}} 個',
  searchTooltip: '搜尋',
  previousSearchMatch: '上一個相符項目',
  nextSearchMatch: '下一個相符項目',
  closeSearch: '關閉搜尋',
  toggleReplace: '尋找和取代',
  replacePlaceholder: '取代為...',
  replaceAll: '全部取代',
  replaceAllDone: '已取代 {{total}} 處',
  replaceNoMatches: '沒有可取代的內容',
  replaceAllFailed: '取代失敗',
  undoReplace: '復原',
  undoReplaceFailed: '復原失敗',

  // the floating transcript panel
  panelDragHandle: '拖曳以移動逐字稿面板',
  popOutPanel: '彈出為浮動面板',
  expandPanel: '展開面板',
  collapsePanel: '收合面板',

  // timestamps
  timestampSlashLabel: '時間戳記',
  jumpToTimestamp: '{{time}} · 點擊跳到此時刻',
  timestampUnavailable: '錄音或播放音訊時才能新增時間戳記',
  addToNote: '在筆記中新增時間戳記',
  addedToNote: '已加入筆記',
  noteNotOpen: '開啟筆記即可新增時間戳記',

  // the microphone; the keys of the first section are the core's warning codes
  micWarning: {
    'mic-fallback': '所選麥克風無法使用，已改用預設麥克風繼續錄音。',
    'mic-rerouted': '系統輸入裝置已變更，已改用新的麥克風繼續錄音。',
    'mic-reconnected': '麥克風已重新連線，錄音繼續。',
    'mic-silent': '麥克風偵測不到聲音。請在系統設定中檢查輸入裝置。',
    'system-audio-lost': '系統音訊已停止擷取，僅用麥克風繼續錄音。',
  },
  micDisconnectedTitle: '麥克風已中斷連線',
  micDisconnectedDescription: '錄音以靜音繼續進行，麥克風重新連線後會自動恢復錄音。',
  micDisconnectedWaitingFor: '正在等待：{{device}}',
  micDisconnectedUseOther: '使用其他麥克風',
  micDisconnectedSwitchFailed: '無法開啟該麥克風，請選擇其他麥克風。',
  micDisconnectedTag: '麥克風中斷',
  micDisconnectedOpenAppHint: '開啟 Orvo 即可選擇其他麥克風。',
  micErrorNoAudio: '麥克風沒有傳來任何聲音。請檢查輸入裝置後再試一次。',
};
