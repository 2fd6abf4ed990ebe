/*
 * Holds the Korean wording for making and configuring summaries, for the chat of a note, for
 * keywords and slide text, and for the states and failures of recording and the speech engine. It
 * is static data, and ko.ts spreads it between the recording and the speakers tables. Two groups
 * are nested, modelDownload and context, and the other entries are plain strings at the top level.
 * Statements of failure use the formal ending 습니다, while empty states and several hints use the
 * softer 어요, so a new text should take the tone of its neighbours.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscriptSummary } from './en-summary.ts';

/**
 * Several messages make promises that depend on behaviour elsewhere, so revise them when it
 * changes. The running-summary notice says the result is saved after leaving the screen but asks
 * to keep the app open; the conflict notice says an edited summary was not replaced; the quota
 * texts say recording and on-device transcription go on while summaries, chat and translation wait
 * for the reset. The two translation notices differ in time: one reports a pause during a running
 * recording, the other a part left untranslated. keywordsConfigured describes a state, that
 * keywords exist, and pairs with keywordsNone. The key meeting_notes keeps its underscore, unlike
 * its neighbours.
 */
export const koTranscriptSummary: Translation<typeof enTranscriptSummary> = {
  // making a summary, with or without an own prompt
  generateSummary: '요약하기',
  regenerateSummary: '다시 요약하기',
  summaryEmptyStateNoTranscript: '녹음하거나 노트를 작성하면 여기에서 요약할 수 있어요.',
  summaryEmptyStateWithTranscript: '이 노트를 요약할 준비가 됐어요.',
  editPrompt: '프롬프트 편집',
  editPromptTitle: '요약 프롬프트 편집',
  editPromptDescription: '요약은 이 지시를 따라 만들어집니다.',
  systemPrompt: '시스템 프롬프트',
  userPrompt: '사용자 프롬프트',
  savePrompt: '프롬프트 저장',
  cancel: '취소',
  resetPrompt: '기본값으로 되돌리기',
  default: '기본',
  customPrompt: '맞춤 프롬프트',
  execute: '실행',
  promptInput: '프롬프트',
  customPromptDialogTitle: '맞춤 프롬프트로 요약',
  customPromptDialogDescription: '요약에 담을 내용과 형식을 알려 주세요.',
  customPromptPlaceholder: '예: 결정된 내용을 먼저 정리하고, 남은 질문을 이어서 적어 줘...',
  customPromptHistory: '최근 프롬프트',
  noCustomPromptHistory: '사용한 프롬프트가 여기에 표시돼요.',
  deleteCustomPromptHistoryItem: '이 프롬프트 삭제',
  noNoteSelected: '선택한 노트가 없습니다',

  // states and errors of the speech engine, recordings, and uploads
  sttStartFailed: '음성 인식 엔진을 시작하지 못했습니다',
  sttModelLoading: '음성 인식 모델 불러오는 중...',
  sttConnecting: '연결 중...',
  sttRecording: '녹음 중',
  sttProcessing: '음성 기록 만드는 중...',
  sttError: '음성 인식 엔진에 문제가 발생했습니다',
  sttReady: '준비됨',
  audioUploadFailedGeneric: '오디오를 업로드하지 못했습니다.',
  audioUploadErrorGeneric: '오디오 업로드 중 오류가 발생했습니다.',
  unsupportedAudioFormatWithFormats: '지원하지 않는 오디오 형식입니다. 지원 형식: {{formats}}',
  recordingStartFailed: '녹음을 시작하지 못했습니다. 다시 시도해 주세요.',
  recordingStopFailed: '녹음을 중지하지 못했습니다. 다시 시도해 주세요.',
  recordingInterrupted: '문제가 생겨 녹음이 끝났습니다. 그때까지 녹음된 내용은 노트에 있습니다.',
  recordingBlockedByDiarization: '진행 중인 화자 구분이 끝나면 녹음할 수 있습니다.',
  recordingBlockedByTranscription: '진행 중인 음성 기록이 완성되면 녹음할 수 있습니다.',
  recordingBlockedByBackgroundJob: '백그라운드 작업이 끝나면 녹음할 수 있습니다.',
  systemAudioCaptureFailed: '컴퓨터 소리를 녹음하지 못했습니다.',
  ffmpegMissing: '소리를 저장하는 데 필요한 프로그램 ffmpeg가 없습니다. 설치한 뒤 다시 녹음해 주세요.',
  microphoneMissing: '연결된 마이크가 없습니다. 마이크를 연결한 뒤 다시 시도해 주세요.',
  microphoneAccessFailed:
    '마이크를 사용하지 못했습니다. 시스템 설정에서 Orvo의 마이크 사용이 허용되어 있는지 확인한 뒤 다시 시도해 주세요.',
  microphoneAccessFailedWindows:
    '마이크를 사용하지 못했습니다. Windows 설정 > 개인 정보 및 보안 > 마이크에서 사용을 허용한 뒤 다시 시도해 주세요.',
  batteryWarningMessage:
    '이 기기에서 음성 기록을 만들면 배터리를 더 많이 사용합니다. 오래 녹음할 때는 전원을 연결해 주세요.',
  waitingForSpeechEnd: '말이 끝나기를 기다리는 중...',

  // output language, language search, and system settings
  outputLanguage: '출력 언어',
  selectOutputLanguage: '출력 언어 선택',
  sameAsTranscript: '음성 기록과 같은 언어',
  german: '독일어',
  promptTranscriptHint: '음성 기록은 프롬프트에 자동으로 추가됩니다.',
  enterLanguage: '언어 입력...',
  generatingSummary: '요약 생성 중...',
  searchLanguage: '언어 검색...',
  noLanguageFound: '찾는 언어가 없습니다',
  systemAudioPermissionTitle: '컴퓨터 소리 녹음을 허용해 주세요',
  systemAudioPermissionMessage:
    '컴퓨터에서 나는 소리를 녹음하려면 시스템 설정에서 Orvo에 권한을 허용해야 합니다.',
  openSystemSettings: '시스템 설정 열기',

  // summary failures and notices
  noTranscriptToSummarize: '아직 요약할 음성 기록이 없습니다.',
  summarizeFailed: '요약 생성에 실패했습니다.',
  summaryAlreadyRunning: '이미 이 노트를 요약하고 있습니다.',
  recognizingSlideText: '슬라이드 읽는 중...',
  slideTextNotFound: '슬라이드에서 텍스트를 찾을 수 없습니다.',
  slideTextLanguageUnavailable:
    '이 컴퓨터에 {{language}} 글자 인식 구성 요소가 없어 슬라이드를 읽지 못했습니다.',
  summaryContentConflict: '그사이 요약이 편집되어 새 요약으로 바꾸지 않았습니다.',
  summarizingWarning:
    '요약 생성 중입니다. 다른 화면으로 이동해도 이 노트에 저장됩니다. 완료될 때까지 Orvo를 실행해 두세요.',
  summaryNotifyAction: '알림 받기',
  summaryNotifyAllowHint: '알림을 허용하면 요약이 완료될 때 알려 드려요.',

  // keywords
  addContext: '맥락 추가',
  keywords: '키워드',
  keywordsConfigured: '키워드 있음',
  keywordsNone: '키워드 없음',
  keywordsTooltip: '이름과 용어를 추가하면 음성 기록이 더 정확해집니다',
  keywordsSettings: '키워드',
  keywordsDescription: '자주 나올 이름, 용어, 약어를 추가하면 음성 기록이 더 정확해져요.',
  contextSettings: '맥락',
  contextDescription: '무엇에 관한 녹음인지 알려 주세요.',
  contextPlaceholder: '예: 사람 이름, 제품 이름, 전문 용어...',
  keywordPresets: '다른 노트의 키워드',
  noKeywordPresets: '아직 키워드가 있는 다른 노트가 없어요.',
  extractFromSlides: '슬라이드에서 가져오기',
  extracting: '키워드 가져오는 중...',
  contextSaved: '키워드를 저장했습니다',
  contextSaveFailed: '키워드를 저장하지 못했습니다',
  extractionSuccess: '슬라이드에서 키워드를 가져왔습니다',
  extractionFailed: '슬라이드에서 키워드를 가져오지 못했습니다',
  noSlidesFound: '슬라이드에서 텍스트를 찾을 수 없습니다',

  // download of the AI model that runs on the device
  modelDownload: {
    title: '기기용 AI 모델 다운로드',
    subtitle: '내 컴퓨터에서 바로 요약하고 채팅할 수 있어요.',
    bullet1: '인터넷 연결 없이 사용할 수 있어요',
    bullet2: '노트가 이 기기를 벗어나지 않아요',
    startDownload: '다운로드',
    completed: '모델이 준비되었습니다.',
    error: '모델을 다운로드하지 못했습니다.',
    retry: '다시 시도',
  },

  // sessions of a note's chat
  newChat: '새 채팅',
  sessionList: '채팅 목록',
  sessionListTooltip: '채팅 목록 보기',
  noSessions: '아직 채팅이 없어요',
  deleteSession: '채팅 삭제',
  confirmDeleteSession: '이 채팅을 삭제하시겠어요?',
  sessionDeleted: '채팅을 삭제했습니다',
  selectChatSession: '채팅 선택',
  switchProviderFailed: '모델을 바꾸지 못했습니다',

  // usage limits
  quotaDialogTitle: 'AI 사용량 한도에 도달했습니다',
  quotaDialogDescription: '지금 사용할 수 있는 AI 사용량을 모두 사용했습니다.',
  quotaDialogTranscription: '녹음과 기기 내 음성 기록은 계속 사용할 수 있습니다.',
  quotaDialogAiFeatures: '요약, 채팅, 번역은 사용량이 초기화된 뒤 다시 사용할 수 있습니다.',
  quotaDialogClose: '닫기',
  aiQuotaNoticeTranslationRecording: '실시간 번역이 일시 중지되었습니다. 녹음은 계속됩니다.',
  aiQuotaNoticeTranslationStopped: '이 녹음의 일부가 번역되지 않았습니다.',
  aiQuotaNoticeMeetingNotes: 'Notetaker AI가 이 노트를 더 업데이트하지 못했습니다.',

  // sources of a summary, states of a chat
  context: {
    all: '전체 내용',
    none: '선택 안 함',
    selected: '선택됨',
    transcript: '음성 기록',
    memo: '메모',
    slide: '슬라이드',
    meeting_notes: '노트',
  },
  chatAborted: '답변을 중지했습니다',
  editMessage: '메시지 편집',
  thinking: '생각하는 중…',
  localModelWarning: '기기에서 실행되는 모델은 더 느리거나 덜 정확할 수 있습니다.',

  // summary templates
  template: '템플릿',
  summaryTemplateDefault: '기본',
  summaryTemplateSlide: '슬라이드',
  summaryTemplateCustom: '맞춤',
};
