/*
 * Supplies the Korean wording for connecting HubSpot, selecting records, adding a note and showing
 * earlier additions. The English table is used as a type only, so its strings are not pulled in by
 * this module.
 */
import type { Translation } from '../text-table.ts';
import type { enHubSpot } from './en.ts';

/**
 * Particles are written straight onto the name and depend on how it is pronounced: HubSpot을,
 * HubSpot이, HubSpot에. Putting another name in these strings means checking each particle again.
 * not_connected asks to reconnect HubSpot, while not_authenticated asks to log in to the app.
 */
export const koHubSpot: Translation<typeof enHubSpot> = {
  syncToHubSpot: 'HubSpot에 추가',
  connect: {
    description: 'HubSpot을 연결하면 이 노트를 연락처, 회사, 거래에 추가할 수 있어요.',
    button: 'HubSpot 연결',
    connecting: '브라우저에서 계속해 주세요…',
    denied: '접근이 거부되어 HubSpot을 연결하지 못했습니다.',
    failed: 'HubSpot을 연결하지 못했습니다. 다시 시도해 주세요.',
  },
  connected: 'HubSpot 연결됨',
  disconnect: '연결 해제',
  records: {
    label: '추가할 곳',
    searchPlaceholder: '연락처, 회사, 거래 검색...',
    search: '검색',
    searching: '검색 중…',
    empty: '검색 결과 없음',
    contacts: '연락처',
    companies: '회사',
    deals: '거래',
  },
  decisions: {
    label: '결정 사항',
    placeholder: '한 줄에 하나씩 입력...',
  },
  actionItems: {
    label: '할 일',
    add: '할 일 추가',
    titlePlaceholder: '해야 할 일...',
    dueDate: '기한',
    remove: '할 일 지우기',
  },
  includeSummary: '요약 포함',
  includeTranscript: '음성 기록 포함',
  cancel: '취소',
  sync: {
    button: 'HubSpot에 추가',
    working: '추가 중…',
    success: 'HubSpot에 추가했습니다',
  },
  history: {
    title: '이전에 추가한 내역',
    done: '추가됨',
    pending: '진행 중',
    failed: '실패',
    retry: '다시 시도',
  },

  // by error code; every other code shows the generic text
  error: {
    not_connected: 'HubSpot 연결이 해제되었습니다. 다시 연결해 주세요.',
    not_authenticated: 'HubSpot을 사용하려면 Orvo에 로그인해 주세요.',
    rate_limited: 'HubSpot이 바쁩니다. 잠시 후 다시 시도해 주세요.',
    note_not_found: '노트가 더 이상 없습니다.',
    network_error: 'HubSpot에 연결하지 못했습니다. 인터넷 연결을 확인한 뒤 다시 시도해 주세요.',
    generic: 'HubSpot에서 처리하지 못했습니다. 다시 시도해 주세요.',
  },
};
