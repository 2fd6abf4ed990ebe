/*
 * Provides the Simplified Chinese wording for handling a saved transcript and its recording, from
 * editing and playback to search, the floating panel and timestamps, and for microphone trouble
 * during a recording. The module only defines the constant, and zh-Hans.ts spreads it into the
 * full transcript table for this language. Texts are flat strings apart from the micWarning group,
 * which is keyed by code. Terms recur across the entries, such as 转写 for the transcript, and
 * should be changed together.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscriptSections } from './en-sections.ts';

/**
 * Measure words are part of the text: total 5 gives 已替换 5 处, and current 3 with total 12 gives 第 3
 * / 12 个, so the values should be bare numbers. Four of the five micWarning texts say that
 * recording continues, while mic-silent asks to check the input device instead. The disconnect
 * description explains that silence is recorded until the microphone returns, so users know the
 * recording has not ended. Its title and tag read the same here but remain separate keys, as in
 * Korean, where the two differ.
 */
export const zhHansTranscriptSections: Translation<typeof enTranscriptSections> = {
  // editing and deleting sections
  editTranscript: '编辑',
  doneEditing: '完成',
  playSection: '播放此段',
  transcriptUpdated: '更改已保存',
  transcriptUpdateFailed: '保存失败',
  deleteEntry: '删除',
  deleteEntryDialogTitle: '删除这段转写内容？',
  deleteEntryDialogDescription: '所选文字将从转写内容中移除。此操作无法撤销。',
  deleteEntryWithAudio: '同时删除此段音频',
  deleteEntryWithAudioDescription: '会移除录音中对应的部分，并调整之后的时间戳。',
  deleteEntryConfirm: '删除',
  deleteEntryFailed: '删除失败',
  transcriptLineGone: '这部分转写内容已发生变化，请重试。',

  // playback and export
  audioLoading: '正在加载音频',
  recordingNotHereYet: '此录音还不在此设备上',
  playRecording: '播放录音',
  pauseRecording: '暂停录音',
  changePlaybackSpeed: '更改播放速度',
  exportRecording: '下载音频',
  exportRecordingDone: '录音已保存。',
  exportRecordingFailed: '无法导出录音。',
  exportRecordingStopFirst: '正在录音，请先停止录音再下载音频。',

  // transcribing and translating a saved recording again
  retranscribeAll: '全部重新转写',
  retranscribeConfirmTitle: '重新转写整段录音？',
  retranscribeConfirmDescription:
    'Orvo 会从头重新转写已保存的录音，并替换当前转写内容。你的修改和翻译不会保留。',
  retranscribeConfirm: '重新转写',
  retranscribeRecordingMissing: '此笔记没有可重新转写的录音',
  retranscribeFailed: '无法重新转写',
  translatingTranscript: '正在翻译转写内容…',
  translateTranscriptDone: '转写内容已翻译',
  translateTranscriptFailed: '无法翻译转写内容',
  translateTranscriptConfirmTitle: '翻译转写内容？',
  translateTranscriptConfirmDescription: '同时翻译此笔记中已保存的转写内容。翻译语言：{{language}}',
  translateTranscriptConfirm: '翻译',

  // search and replace
  searchPlaceholder: '搜索转写内容...',
  noteSearchPlaceholder: '搜索笔记...',
  searchNoResults: '没有结果',
  searchMatchCount: '第 {{current}} / {{total}} 个',
  searchTooltip: '搜索',
  previousSearchMatch: '上一个匹配',
  nextSearchMatch: '下一个匹配',
  closeSearch: '关闭搜索',
  toggleReplace: '查找和替换',
  replacePlaceholder: '替换为...',
  replaceAll: '全部替换',
  replaceAllDone: '已替换 {{total}} 处',
  replaceNoMatches: '没有可替换的内容',
  replaceAllFailed: '替换失败',
  undoReplace: '撤销',
  undoReplaceFailed: '撤销失败',

  // the floating transcript panel
  panelDragHandle: '拖动以移动转写面板',
  popOutPanel: '弹出为悬浮面板',
  expandPanel: '展开面板',
  collapsePanel: '折叠面板',

  // timestamps
  timestampSlashLabel: '时间戳',
  jumpToTimestamp: '{{time}} · 点击跳转到此时刻',
  timestampUnavailable: '录音或播放音频时才能添加时间戳',
  addToNote: '在笔记中添加时间戳',
  addedToNote: '已添加到笔记',
  noteNotOpen: '打开笔记即可添加时间戳',

  // the microphone; the keys of the first section are the core's warning codes
  micWarning: {
    'mic-fallback': '所选麦克风不可用，已改用默认麦克风继续录音。',
    'mic-rerouted': '系统输入设备已更改，已改用新的麦克风继续录音。',
    'mic-reconnected': '麦克风已重新连接，录音继续。',
    'mic-silent': '麦克风没有拾取到声音。请在系统设置中检查输入设备。',
    'system-audio-lost': '系统音频捕获已停止，仅用麦克风继续录音。',
  },
  micDisconnectedTitle: '麦克风已断开',
  micDisconnectedDescription: '录音以静音继续进行，麦克风重新连接后会自动恢复录音。',
  micDisconnectedWaitingFor: '正在等待：{{device}}',
  micDisconnectedUseOther: '使用其他麦克风',
  micDisconnectedSwitchFailed: '无法打开该麦克风，请选择其他麦克风。',
  micDisconnectedTag: '麦克风已断开',
  micDisconnectedOpenAppHint: '打开 Orvo 即可选择其他麦克风。',
  micErrorNoAudio: '麦克风没有传来任何声音。请检查输入设备后重试。',
};
