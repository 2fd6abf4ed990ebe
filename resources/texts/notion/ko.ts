/*
 * Holds the Korean wording for the Notion export, from connecting through choosing a page to the
 * outcome. Strings under `section` become part of the exported page, so they should read as
 * headings and not as buttons. The parts of a note carry the same Korean names as in `koShare`,
 * for example 음성 기록 for the transcript.
 */
import type { Translation } from '../text-table.ts';
import type { enNotion } from './en.ts';

/**
 * `connect.denied` and `connect.failed` stay apart because the first reports refused access while
 * the second asks for another try. `connectedTo` ends with the workspace name, so a workspace
 * called Acme gives "Notion 연결됨 Acme".
 */
export const koNotion: Translation<typeof enNotion> = {
  exportToNotion: 'Notion으로 내보내기',
  connect: {
    description: 'Notion을 연결하면 이 노트를 페이지로 내보낼 수 있어요.',
    button: 'Notion 연결',
    connecting: '브라우저에서 계속해 주세요…',
    denied: '접근이 거부되어 Notion을 연결하지 못했습니다.',
    failed: 'Notion을 연결하지 못했습니다. 다시 시도해 주세요.',
  },
  connectedTo: 'Notion 연결됨 {{workspace}}',
  disconnect: '연결 해제',
  page: {
    label: '내보낼 위치',
    searchPlaceholder: '페이지 검색...',
    loading: '페이지 불러오는 중…',
    loadFailed: '페이지를 불러오지 못했습니다.',
    empty: '페이지가 없습니다. Notion에서 Orvo에 페이지 접근 권한을 주세요.',
    untitled: '제목 없음',
  },
  contents: '내보낼 내용',
  useTabs: '노트의 부분마다 탭 사용',
  cancel: '취소',
  export: '내보내기',
  exporting: '내보내는 중…',
  exportSuccess: 'Notion으로 내보냈습니다',

  // headings inside the exported page
  section: {
    summary: '요약',
    note: '노트',
    transcript: '음성 기록',
    memo: '메모',
    slides: '슬라이드',
    speaker: '화자 {{number}}',
    slideFile: '슬라이드',
    slideMemo: '슬라이드 {{number}} 메모',
    slideComments: '슬라이드 {{number}} 댓글',
  },

  // by error code
  error: {
    not_connected: 'Notion 연결이 해제되었습니다. 다시 연결해 주세요.',
    not_authenticated: 'Notion으로 내보내려면 Orvo에 로그인해 주세요.',
    invalid_request: 'Notion에서 이 노트를 받지 못했습니다. 내보낼 내용을 줄여 주세요.',
    rate_limited: 'Notion이 바쁩니다. 잠시 후 다시 시도해 주세요.',
    no_content: '아직 노트에 내보낼 내용이 없습니다.',
    note_not_found: '노트가 더 이상 없습니다.',
    network_error: '노트를 내보내지 못했습니다. 인터넷 연결을 확인한 뒤 다시 시도해 주세요.',
    generic: '노트를 내보내지 못했습니다. 다시 시도해 주세요.',
  },
};
