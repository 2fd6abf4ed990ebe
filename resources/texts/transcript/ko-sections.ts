/*
 * Provides the Korean wording for working on a saved transcript: editing, deleting, playing,
 * exporting, transcribing again, translating, searching and adding timestamps, plus the notices
 * about a lost or silent microphone. The table is constant data that ko.ts spreads into the Korean
 * transcript table. Its entries lie flat except for micWarning, whose texts are grouped under one
 * key and looked up by code. The type comes from the English sections table and leaves no import
 * behind at run time.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscriptSections } from './en-sections.ts';

/**
 * The confirm texts state what is lost, so they must change along with the actions: deleting text
 * cannot be undone, deleting its audio also shifts later timestamps, and transcribing again drops
 * manual edits and translations. Korean particles depend on the last sound of the word before
 * them, and the slots here avoid that by standing at the end or before a fixed counter or sign. A
 * total of 5 gives 5개를 바꿨습니다, and current 3 with total 12 gives 3 / 12. The micWarning keys
 * contain hyphens, so they need quotes here and brackets when read.
 */
export const koTranscriptSections: Translation<typeof enTranscriptSections> = {
  // editing and deleting sections
  editTranscript: '편집',
  doneEditing: '완료',
  playSection: '이 부분 재생',
  transcriptUpdated: '변경사항을 저장했습니다',
  transcriptUpdateFailed: '저장하지 못했습니다',
  deleteEntry: '삭제',
  deleteEntryDialogTitle: '이 부분의 음성 기록을 삭제하시겠어요?',
  deleteEntryDialogDescription: '선택한 텍스트가 음성 기록에서 삭제됩니다. 이 작업은 되돌릴 수 없습니다.',
  deleteEntryWithAudio: '이 부분의 오디오도 삭제',
  deleteEntryWithAudioDescription: '녹음에서 해당 부분이 삭제되고 그 뒤의 타임스탬프가 조정됩니다.',
  deleteEntryConfirm: '삭제',
  deleteEntryFailed: '삭제하지 못했습니다',
  transcriptLineGone: '그사이 음성 기록이 바뀌었습니다. 다시 시도해 주세요.',

  // playback and export
  audioLoading: '오디오 불러오는 중',
  recordingNotHereYet: '이 녹음은 아직 이 기기에 없어요',
  playRecording: '녹음 재생',
  pauseRecording: '녹음 일시정지',
  changePlaybackSpeed: '재생 속도 변경',
  exportRecording: '오디오 다운로드',
  exportRecordingDone: '녹음을 저장했습니다.',
  exportRecordingFailed: '녹음을 내보내지 못했습니다.',
  exportRecordingStopFirst: '녹음 중입니다. 녹음을 중지한 뒤 오디오를 다운로드해 주세요.',

  // transcribing and translating a saved recording again
  retranscribeAll: '음성 기록 전체 다시 만들기',
  retranscribeConfirmTitle: '녹음 전체의 음성 기록을 다시 만드시겠어요?',
  retranscribeConfirmDescription:
    '저장된 녹음으로 음성 기록을 처음부터 다시 만들어 지금의 음성 기록을 바꿉니다. 직접 편집한 내용과 번역은 남지 않습니다.',
  retranscribeConfirm: '다시 만들기',
  retranscribeRecordingMissing: '음성 기록을 다시 만들 녹음이 이 노트에 없습니다',
  retranscribeFailed: '음성 기록을 다시 만들지 못했습니다',
  translatingTranscript: '음성 기록 번역 중…',
  translateTranscriptDone: '음성 기록을 번역했습니다',
  translateTranscriptFailed: '음성 기록을 번역하지 못했습니다',
  translateTranscriptConfirmTitle: '음성 기록을 번역하시겠어요?',
  translateTranscriptConfirmDescription:
    '이 노트에 이미 저장된 음성 기록도 번역합니다. 번역 언어: {{language}}',
  translateTranscriptConfirm: '번역',

  // search and replace
  searchPlaceholder: '음성 기록 검색...',
  noteSearchPlaceholder: '노트 검색...',
  searchNoResults: '검색 결과 없음',
  searchMatchCount: '{{current}} / {{total}}',
  searchTooltip: '검색',
  previousSearchMatch: '이전 검색 결과',
  nextSearchMatch: '다음 검색 결과',
  closeSearch: '검색 닫기',
  toggleReplace: '찾아 바꾸기',
  replacePlaceholder: '바꿀 내용...',
  replaceAll: '모두 바꾸기',
  replaceAllDone: '{{total}}개를 바꿨습니다',
  replaceNoMatches: '바꿀 내용이 없습니다',
  replaceAllFailed: '바꾸지 못했습니다',
  undoReplace: '실행 취소',
  undoReplaceFailed: '실행을 취소하지 못했습니다',

  // the floating transcript panel
  panelDragHandle: '끌어서 음성 기록 패널 옮기기',
  popOutPanel: '떠 있는 패널로 열기',
  expandPanel: '패널 펼치기',
  collapsePanel: '패널 접기',

  // timestamps
  timestampSlashLabel: '타임스탬프',
  jumpToTimestamp: '{{time}} · 클릭하면 이 시점으로 이동합니다',
  timestampUnavailable: '타임스탬프는 녹음하거나 오디오를 재생하는 동안 추가할 수 있습니다',
  addToNote: '노트에 타임스탬프 추가',
  addedToNote: '노트에 추가했습니다',
  noteNotOpen: '타임스탬프를 추가하려면 노트를 열어 주세요',

  // the microphone; the keys of the first section are the core's warning codes
  micWarning: {
    'mic-fallback': '선택한 마이크를 사용할 수 없어 기본 마이크로 녹음을 계속합니다.',
    'mic-rerouted': '시스템 입력 장치가 바뀌어 새 마이크로 녹음을 계속합니다.',
    'mic-reconnected': '마이크가 다시 연결되어 녹음을 계속합니다.',
    'mic-silent': '마이크에서 소리가 들리지 않습니다. 시스템 설정에서 입력 장치를 확인해 주세요.',
    'system-audio-lost': '컴퓨터 소리 녹음이 중단되어 마이크로만 녹음을 계속합니다.',
  },
  micDisconnectedTitle: '마이크 연결 끊김',
  micDisconnectedDescription: '무음으로 녹음이 이어지며, 마이크가 다시 연결되면 자동으로 소리를 녹음합니다.',
  micDisconnectedWaitingFor: '기다리는 마이크: {{device}}',
  micDisconnectedUseOther: '다른 마이크 사용',
  micDisconnectedSwitchFailed: '이 마이크를 열지 못했습니다. 다른 마이크를 선택해 주세요.',
  micDisconnectedTag: '마이크 끊김',
  micDisconnectedOpenAppHint: 'Orvo를 열면 다른 마이크를 선택할 수 있어요.',
  micErrorNoAudio: '마이크에서 소리가 들어오지 않습니다. 입력 장치를 확인한 뒤 다시 시도해 주세요.',
};
