/*
 * Supplies the Korean wording for the wiki screens as one constant, with no logic of its own. Its
 * keys come from the English table, which is imported only as a type and so isn't loaded at run
 * time by this module. The values are whole sentences rather than pieces to be joined, which lets
 * Korean word order differ from English while the slots in double braces keep their names.
 */
import type { Translation } from '../text-table.ts';
import type { enWiki } from './en.ts';

/**
 * Korean particles change with the final sound of the word before them, so slots are kept away
 * from them. In modelUnavailable the fixed noun 모델 follows the slot and carries 을, whatever the
 * model is called, and readingArticle leaves the particle out after the title. Counts take the
 * counter 개, and the total comes first: 3 processed out of 12 gives "노트 12개 중 3개". Texts shown to
 * the reader are polite, while lintRequest and archiveRequest end in the casual 해 줘, as something
 * the reader says to the assistant.
 */
export const koWiki: Translation<typeof enWiki> = {
  // start, and whether Codex is ready
  createWiki: '위키 만들기',
  emptyDescription: 'Codex가 노트를 읽고, 둘러보고 물어보기 쉬운 위키로 정리해 드려요.',
  codexUnavailable: 'Codex가 설치되어 있지 않습니다',
  installCodex: '이 컴퓨터에 Codex를 설치한 뒤 다시 확인해 주세요.',
  loginRequired: 'Codex에 로그인해 주세요',
  loginInstructions: '터미널에서 codex login을 실행해 ChatGPT를 선택한 뒤 다시 확인해 주세요.',
  codexDisabled: 'Codex가 꺼져 있습니다',
  openCodexSettings: 'Codex 설정 열기',
  codexReady: 'Codex를 사용할 수 있습니다',
  refresh: '다시 확인',

  // building the wiki, and deleting it
  start: '만들기 시작',
  stop: '중지',
  resume: '계속하기',
  purge: '위키 삭제',
  purgeConfirmTitle: '위키 전체를 삭제하시겠어요?',
  purgeConfirmDescription: '모든 문서가 삭제됩니다. 노트는 그대로 남습니다. 이 작업은 되돌릴 수 없습니다.',
  purgeConfirmDescriptionActive:
    '위키 만들기가 중지되고 모든 문서가 삭제됩니다. 노트는 그대로 남습니다. 이 작업은 되돌릴 수 없습니다.',
  purgeConfirmAction: '위키 삭제',
  purgeCancel: '취소',
  purgeWorking: '삭제 중…',
  purgeFailed: '위키를 삭제하지 못했습니다. 다시 시도해 주세요.',
  processing: '이어서 만들기',

  // model and reasoning effort
  model: '모델',
  modelPlaceholder: '모델 선택',
  modelUnavailable: '{{model}} 모델을 더 이상 사용할 수 없습니다. 다른 모델을 선택해 주세요.',
  chooseModelAgain: '모델 다시 선택',
  effortLabel: '추론 강도',
  effortDefault: '기본',
  fastMode: '빠른 모드',
  fastModeDescription: '더 빨리 만드는 대신 Codex 한도를 더 많이 사용합니다',
  effort: {
    none: '없음',
    minimal: '최소',
    low: '낮음',
    medium: '보통',
    high: '높음',
    xhigh: '매우 높음',
    max: '최대',
    ultra: '울트라',
  },
  accountWarning: '위키를 만들면 내 ChatGPT 구독의 한도를 사용합니다.',

  // progress and failures
  activityEmptyTitle: '아직 활동이 없어요',
  activityEmptyDescription: '위키 만들기를 시작하면 Codex가 작업하는 모습을 여기에서 볼 수 있어요.',
  keepOpen: '위키가 완성될 때까지 Orvo를 실행해 두세요.',
  processed: '노트 {{total}}개 중 {{processed}}개',
  failedNotes: '추가하지 못한 노트: {{count}}개',
  failureShowNotes: '노트 보기 ({{count}})',
  failureMoreNotes: '외 {{count}}개',
  failureReason: {
    usageLimit: {
      title: 'Codex 한도에 도달했습니다.',
      action: '한도가 초기화된 뒤 계속해 주세요.',
    },
    signIn: {
      title: 'Codex에서 로그아웃되었습니다.',
      action: '다시 로그인한 뒤 계속해 주세요.',
    },
    noModel: {
      title: '선택한 모델이 없습니다.',
      action: '모델을 선택한 뒤 계속해 주세요.',
    },
    network: {
      title: '인터넷 연결이 끊어졌습니다.',
      action: '연결을 확인한 뒤 계속해 주세요.',
    },
  },
  eta: '약 {{time}} 남음',
  agentActivity: 'Codex 활동',

  // articles
  selectFile: '문서를 선택하세요',
  loadingWiki: '위키 불러오는 중…',
  saved: '저장됨',
  saveFailed: '저장 실패',
  saving: '저장 중…',
  unsavedConflict: '편집하는 동안 이 문서가 변경되었습니다.',
  keepMine: '내 편집 유지',
  reload: '새 내용 불러오기',

  // tree, questions, and upkeep
  noFiles: '아직 문서가 없어요',
  askWiki: '위키에 물어보기',
  askDescription: '위키에서 답을 찾아 드려요.',
  askPlaceholder: '위키에 물어보세요...',
  askWorking: '위키에서 찾는 중…',
  askEmptyWiki: '먼저 위키를 만들면 무엇이든 물어볼 수 있어요.',
  askError: '답변을 받지 못했습니다. 다시 시도해 주세요.',
  lint: '위키 정리하기',
  lintRequest: '위키에서 깨진 링크, 서로 어긋나는 내용, 중복된 문서를 찾아 정리해 줘.',
  archive: '위키에 저장',
  archiveRequest: '이 답변을 위키에 저장해 줘.',
  updatingWiki: '위키 업데이트 중…',
  wikiJustUpdated: '위키가 방금 업데이트되었습니다',
  readingArticle: '{{title}} 여는 중…',
  lintWorking: '정리하는 중…',
  lintComplete: '위키를 정리했습니다',
  lintFailed: '위키를 정리하지 못했습니다',
  archiveWorking: '위키에 저장 중…',
  suggestTopics: '내 위키에는 어떤 주제가 있어?',
  suggestRecap: '이번 주에 내 위키에 새로 추가된 내용은?',
};
