/*
 * Carries the Korean texts of the chat screens in a single object that is only read, with keys and
 * nesting tied to the type of enChat. A text is chosen by key; if it contains a double-brace slot,
 * the value is inserted into the finished Korean sentence, which is why particles and word order
 * are settled here and not by the caller. The failure entries pair the problem with the next step
 * where there is one: wikiBuilding and wikiBusy ask the user to wait, while wikiModelMissing asks
 * for a model to be chosen first.
 */
import type { Translation } from '../text-table.ts';
import type { enChat } from './en.ts';

/**
 * Some Korean particles depend on whether the word before them ends in a consonant, which isn't
 * known for a slot. The texts get round this with a fixed noun after the slot, as in "{{program}}
 * 프로그램을" and "{{format}} 형식으로", with a particle that doesn't vary, as in "{{service}}에서", or with
 * none, as in "{{name}} 연결했어". With format = CSV, copyTableAs gives "표를 CSV 형식으로 복사". Putting 을 or
 * 를 straight after a slot would be wrong for some values. wikiArchiveRequest and
 * actionContinueAfterConnect use casual speech because they are phrased as the user talking to the
 * assistant.
 */
export const koChat: Translation<typeof enChat> = {
  // chats and wiki chats
  title: '채팅',
  newChat: '새 채팅',
  newWikiChat: '새 위키 채팅',
  askWiki: '위키에 물어보기',
  wikiChat: '위키 채팅',
  wikiMode: '위키',
  wikiEmptyTitle: '무엇이 궁금하세요?',
  wikiEmptyDescription: '노트로 만든 위키에서 답을 찾아 드려요.',
  wikiPlaceholder: '위키에 물어보세요...',
  wikiArchive: '위키에 저장',
  wikiArchiveRequest: '이 답변을 위키에 저장해 줘.',

  // composer and empty chat
  placeholder: '노트에 대해 물어보세요...',
  emptyTitle: '무엇이 궁금하세요?',
  emptyDescription: '노트에 대해 물어보세요. 질문에 노트와 이미지를 첨부할 수 있어요.',

  // states of an answer
  thinking: '생각하는 중…',
  wikiSearching: '위키에서 찾는 중…',
  loadingConversation: '채팅 불러오는 중…',
  responseStopped: '답변을 중지했습니다',
  answerFinished: '답변을 마쳤습니다',
  scrollToLatest: '최신 메시지로 이동',
  wikiArchived: '위키에 저장됨',

  // what can be done with an answer or a chat
  copy: '복사',
  copied: '복사됨',
  regenerate: '다시 답변받기',
  retry: '다시 시도',
  delete: '삭제',
  deleteConfirm: '이 채팅을 삭제하시겠어요?',
  deleteConfirmDescription: '대화 전체가 삭제됩니다. 이 작업은 되돌릴 수 없습니다.',
  dismiss: '닫기',

  // recent chats
  noRecentChats: '아직 채팅이 없어요',
  recentChats: '최근 채팅',
  justNow: '방금',

  // notes and images attached to a question
  attachNotes: '노트 첨부',
  attachSearchPlaceholder: '노트 검색...',
  attachNoNotes: '찾는 노트가 없습니다',
  attachRemove: '노트 빼기',
  imageRemove: '이미지 빼기',
  imageEnlarge: '이미지 크게 보기',
  imagesUnsupportedModel: '이 모델은 이미지를 읽지 못합니다. 이미지를 빼거나 다른 모델을 선택해 주세요.',
  attachFolder: '이 폴더의 노트 모두 첨부',
  detachFolder: '이 폴더의 노트 모두 빼기',

  // models that can't use connected tools
  mcpUnsupportedModelHint: '이 모델은 연결된 도구를 사용할 수 없습니다.',
  mcpSwitchToOrvoModel: 'Orvo 모델로 바꾸기',

  // approving what a chat wants to do, and connecting services
  toolDeny: '거부',
  apiCallBody: '요청 내용',
  apiCallKeyNeeded: '{{name}} API 키가 필요합니다. 키는 이 기기에 보관되며 {{host}}에만 전송됩니다.',
  apiCallKeyPlaceholder: '{{name}} API 키',
  apiCallGetKey: 'API 키 받기',
  apiCallSaveAndRun: '저장하고 실행',
  apiCallKeySaveFailed: 'API 키를 저장하지 못했습니다. 키를 확인한 뒤 다시 시도해 주세요.',
  apiKeyInMessage: '메시지에 API 키가 들어 있습니다. 키를 지우면 메시지를 보낼 수 있습니다.',
  actionConnect: '{{name}} 연결',
  actionConnectShort: '연결',
  actionStatusNeedsConnect: '연결되지 않음',
  actionStatusNeedsSignIn: '로그인 필요',
  actionStatusSigningIn: '로그인 중…',
  actionStatusConnected: '연결됨',
  actionSignInWaiting: '브라우저에서 계속해 주세요…',
  actionSignInReopen: '브라우저 다시 열기',
  actionCancel: '취소',
  actionChooseService: '연결할 서비스 선택',
  actionShowMore: '{{count}}개 더 보기',
  actionContinueAfterConnect: '{{name}} 연결했어. 계속해 줘.',
  actionStatusDraft: '초안',
  actionOpenedGmail: 'Gmail에서 열었습니다',
  actionOpenedCalendar: 'Google Calendar에서 열었습니다',
  actionReopen: '다시 열기',
  serviceGmail: 'Gmail',
  serviceGoogleCalendar: 'Google Calendar',
  draftBody: '내용',
  actionStatusNeedsApproval: '승인 필요',
  actionStatusRunning: '실행 중…',
  actionStatusDone: '완료',
  actionStatusDenied: '거부됨',
  actionStatusFailed: '실패',
  approvalRunIn: '{{service}}에서 실행',
  cliAllowTitle: 'Orvo가 {{program}} 프로그램을 사용하게 하시겠어요?',
  cliAllowDescription:
    'Orvo가 이 컴퓨터에서 내 파일과 계정의 접근 권한으로 {{program}} 프로그램을 실행합니다.',
  cliAllowAndRun: '허용하고 실행',
  approvalSendSlack: 'Slack으로 보내기',
  approvalChannel: '채널',
  approvalMessage: '메시지',
  approvalFieldTitle: '제목',
  approvalFieldBody: '내용',
  draftOpenGmail: 'Gmail에서 열기',
  draftOpenCalendar: 'Google Calendar에서 열기',
  toolOutputTooLarge: '결과가 너무 길어 표시할 수 없습니다.',

  // tools of the chat, and the notes an answer came from
  chatToolSearchNotes: '노트 검색',
  chatSources: '출처',
  chatSourceDeleted: '삭제됨',
  chatToolListNotes: '노트 목록 보기',
  chatToolReadNote: '노트 읽기',
  chatToolFindTools: '도구 찾기',
  chatToolFindConnections: '연결 찾기',
  chatToolFindPlugins: '플러그인 찾기',
  chatToolComposeGmail: 'Gmail 메일 쓰기',
  chatToolComposeCalendarEvent: 'Google Calendar 일정 쓰기',
  automationCreate: '자동화 만들기',
  chatToolSlackListChannels: 'Slack 채널 목록 보기',
  chatToolSlackShareNote: 'Slack에 노트 공유',
  toolDenied: '거부한 작업입니다.',

  // failures
  responseTooLarge: '답변이 너무 길어졌습니다. 더 짧게 물어봐 주세요.',
  codexModelUnavailable: '내 Codex 계정으로는 이 모델을 사용할 수 없습니다. 다른 모델을 선택해 주세요.',
  loadChatFailed: '이 채팅을 불러오지 못했습니다.',
  loadChatsFailed: '채팅 목록을 불러오지 못했습니다.',
  createChatFailed: '새 채팅을 시작하지 못했습니다.',
  deleteChatFailed: '이 채팅을 삭제하지 못했습니다.',
  updateChatFailed: '이 채팅을 변경하지 못했습니다.',
  legacyChatReadonly: '예전 채팅은 읽기만 할 수 있습니다. 계속하려면 새 채팅을 시작해 주세요.',
  wikiBuilding: '위키를 만들고 있습니다. 완료된 뒤 다시 시도해 주세요.',
  wikiBusy: '위키가 다른 질문에 답하고 있습니다. 잠시 후 다시 시도해 주세요.',
  wikiModelMissing: '먼저 위키에 사용할 모델을 선택해 주세요.',
  workspaceChatModelUnsupported:
    '이 모델은 워크스페이스 채팅에서 답할 수 없습니다. 다른 모델을 선택해 주세요.',
  responseFailed: '답변을 받지 못했습니다. 다시 시도해 주세요.',
  responseFailedNetwork: '답변을 받지 못했습니다. 인터넷 연결을 확인한 뒤 다시 시도해 주세요.',

  // reasoning and sending
  thoughtBriefly: '잠깐 생각함',
  thoughtFor: '{{seconds}}초 동안 생각함',
  send: '보내기',
  stop: '중지',

  // opening a link of an answer
  externalLink: {
    title: '이 링크를 여시겠어요?',
    description: 'Orvo 밖의 페이지로 이동합니다.',
    copy: '링크 복사',
    open: '링크 열기',
    close: '닫기',
  },

  // code, files, diagrams, and tables inside an answer
  streamdown: {
    copyCode: '코드 복사',
    downloadFile: '파일 다운로드',
    downloadImage: '이미지 다운로드',
    imageNotAvailable: '이미지를 볼 수 없습니다',
    diagram: '다이어그램',
    viewFullscreen: '전체 화면으로 보기',
    exitFullscreen: '전체 화면 닫기',
    downloadDiagram: '다이어그램 다운로드',
    downloadDiagramAs: '다이어그램을 {{format}} 형식으로 다운로드',
    copyTable: '표 복사',
    copyTableAs: '표를 {{format}} 형식으로 복사',
    downloadTable: '표 다운로드',
    downloadTableAs: '표를 {{format}} 형식으로 다운로드',
  },
};
