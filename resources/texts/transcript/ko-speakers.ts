/*
 * Supplies the Korean wording for cloud transcription, speaker separation, speaker names and
 * profiles, summary options and GPU selection with its error report. Nothing is computed here:
 * ko.ts copies the entries into the Korean transcript table, where they stand on one level with
 * the summary and sections texts. The key names follow the English speakers table through the
 * type, while the wording is free to differ in order and length. Several texts belong together as
 * steps of one flow, for instance the question, progress, success and missing-recording messages
 * for separating a saved transcript, so their terms should stay consistent.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscriptSpeakers } from './en-speakers.ts';

/**
 * Slots are placed so that no particle touches an inserted name: the form of 을 or 를 depends on the
 * last sound, which is unknown until the value arrives. A device name is thus followed by a space
 * and 시도 중, and number 2 gives 화자 2, with the space that the Japanese label lacks.
 * cloudTranscriptionIntelMacOnly means that Intel Macs can transcribe only in the cloud, not that
 * the cloud option is limited to them. The failure text for a single GPU offers another GPU or
 * automatic mode, matching the two button labels; the text for all GPUs offers neither.
 */
export const koTranscriptSpeakers: Translation<typeof enTranscriptSpeakers> = {
  // cloud transcription and speaker separation
  diarization: '화자 구분',
  diarizationDescription: '누가 무슨 말을 했는지 음성 기록에 표시합니다',
  diarizationClear: '화자 구분 안 함',
  diarizationClearDescription: '누가 말했는지 음성 기록에 표시하지 않습니다',
  recordingOptionsTranscription: '음성 기록',
  cloudTranscription: '클라우드 음성 기록',
  cloudTranscriptionDescription:
    '음성 기록을 더 빠르고 정확하게 만듭니다. 이를 위해 오디오를 클라우드로 보냅니다.',
  cloudTranscriptionIntelMacOnly:
    'Intel 프로세서를 사용하는 Mac에서는 클라우드에서만 음성 기록을 만들 수 있습니다.',
  cloudTranscriptionAlwaysOn: '항상 켜짐',
  chatgptTranscription: 'ChatGPT로 음성 기록 만들기',
  chatgptTranscriptionDescription: '내 ChatGPT 계정으로 음성 기록을 만듭니다',
  cloudTranscriptionLoginRequired: '클라우드 음성 기록을 사용하려면 로그인해 주세요.',
  diarizationInitializing: '화자 구분 준비 중...',
  diarizationFinalizing: '화자 구분 마무리 중...',

  // speakers, and separating them in a saved transcript
  speaker: '화자 {{number}}',
  renameSpeaker: '화자 이름 변경',
  renameSpeakerScope: '새 이름은 노트 전체에 적용됩니다.',
  resetSpeakerName: '이름 되돌리기',
  speakerRenameFailed: '화자 이름을 변경하지 못했습니다',
  speakerSuggestionChip: '추천',
  speakerSuggestionAccept: '이 이름 사용',
  speakerSuggestionDismiss: '이 이름 무시',
  speakerAutoRecognized: '자동 인식됨',
  speakerAutoRecognizedTooltip: 'Orvo가 목소리로 이 화자를 알아봤습니다',
  speakerRenameSearchPlaceholder: '이름 검색 또는 입력...',
  speakerRenameSuggestionGroup: '추천',
  speakerRenameVoiceMatch: '목소리 일치',
  speakerRenameProfilesGroup: '화자 프로필',
  speakerRenameMeBadge: '나',
  speakerRenameCreateProfile: '{{name}} 화자 프로필 만들기',
  speakerRenameThisNoteOnly: '이 노트에서만 이 이름 사용',
  speakerRenameManageProfiles: '화자 프로필 관리',
  diarizationError: '화자를 구분하지 못했습니다',
  diarizationBatteryWarning: '화자를 구분하면 배터리를 더 많이 사용합니다.',
  diarizationLockedOn: '이미 화자가 구분된 음성 기록입니다.',
  diarizationLockedOff: '화자를 구분하지 않고 만든 음성 기록입니다.',
  diarizationUploadRequiresDiarized:
    '이 노트의 음성 기록은 화자를 구분합니다. 이 오디오를 추가하려면 화자 구분을 켜 주세요.',
  diarizationUploadRequiresStandard:
    '이 노트의 음성 기록은 화자를 구분하지 않습니다. 이 오디오를 추가하려면 화자 구분을 꺼 주세요.',
  diarizationLockedMixed:
    '이 노트의 음성 기록은 일부만 화자가 구분되어 있어 오디오를 추가할 수 없습니다. 새 노트에 추가해 주세요.',
  diarizeTranscript: '화자 구분',
  diarizeTranscriptRunning: '화자 구분 중 {{progress}}%',
  diarizeTranscriptConfirmTitle: '이 음성 기록의 화자를 구분하시겠어요?',
  diarizeTranscriptConfirmDescription:
    '저장된 녹음에서 화자를 인식해 음성 기록을 화자별로 나눕니다. 텍스트는 그대로 두고, 여러 사람의 말이 섞인 긴 구간만 음성 기록을 다시 만듭니다.',
  diarizeSpeakerlessConfirmDescription: '저장된 녹음에서 화자를 인식해 화자가 비어 있는 부분만 채웁니다.',
  diarizeTranscriptDone: '화자를 구분했습니다',
  diarizeTranscriptRecordingMissing: '화자를 인식할 녹음이 이 노트에 없습니다',
  transcriptionRestartRequired:
    '음성 인식 엔진이 응답하지 않습니다. Orvo를 다시 시작한 뒤 다시 시도해 주세요.',

  // options of a summary
  addInstruction: '지시 추가',
  additionalInstructionPlaceholder: '구체적인 지시를 추가하세요...',
  summaryOptions: '요약 옵션',
  summaryModeLabel: '템플릿',
  summaryContextLabel: '요약할 내용',
  summaryModelLabel: '모델',

  // notes beside a running recording, and speaking shares
  collectingAudio: '듣는 중...',
  processingRemainingAudio: '남은 오디오 처리 중...',
  speakerRecognitionAccuracyInfo: '화자가 잘못 인식될 수도 있습니다.',
  recordingConsentNotice: '함께 있는 사람들에게 녹음 중임을 알려 주세요.',
  speakerShare: '발언 비중',
  generateSpeakerSummaries: '화자별로 요약하기',
  speakerSummariesGenerating: '화자별 요약 중...',
  regenerateSpeakerSummaries: '화자별로 다시 요약하기',
  speakerSummariesFailed: '화자별로 요약하지 못했습니다',

  // choosing the GPU, and its failures
  gpuDevice: 'GPU',
  gpuDeviceAuto: '자동',
  gpuDeviceAutoDescription: 'Orvo가 가장 알맞은 GPU를 고릅니다',
  gpuDeviceDescription: '음성 인식에 사용할 GPU',
  gpuInitTrying: '{{deviceName}} 시도 중...',
  gpuInitFailed: 'GPU를 초기화하지 못했습니다',
  gpuInitFailedDescription:
    '이 GPU에서 음성 인식을 시작하지 못했습니다. 다른 GPU를 사용하거나 자동 모드를 사용해 보세요.',
  gpuInitAllFailed: '모든 GPU를 초기화하지 못했습니다',
  gpuInitAllFailedDescription:
    '사용할 수 있는 GPU를 모두 초기화하지 못했습니다. 이 시스템에서는 음성 인식이 작동하지 않을 수 있습니다.',
  gpuInitAllFailedDetail: '다음 장치를 시도했습니다:',
  gpuErrorReportTitle: 'GPU 오류 보고서',
  gpuErrorCopyReport: '오류 보고서 복사',
  gpuErrorReportCopied: '오류 보고서를 클립보드에 복사했습니다',
  gpuErrorReportFeedback: '원인을 조사할 수 있도록 이 보고서를 이슈로 보내 주세요:',
  gpuErrorFeedbackLink: '의견 보내기',
  gpuErrorTryAnother: '다른 GPU 사용',
  gpuErrorUseAuto: '자동 모드 사용',
};
