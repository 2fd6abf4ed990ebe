/*
 * Holds the Korean wording for sending a note to Slack: the connection, the channel choice, the
 * summary and the outcome. Its nested keys repeat those of enSlack, and the type-only imports mean
 * the table stands alone at runtime.
 */
import type { Translation } from '../text-table.ts';
import type { enSlack } from './en.ts';

/**
 * {{team}} follows the finished phrase instead of taking a particle, whose form would depend on
 * the last sound of the name: a team called Design gives "Slack 연결됨 Design". Keep the
 * placeholder's spelling.
 */
export const koSlack: Translation<typeof enSlack> = {
  shareToSlack: 'Slack에 공유',
  dialogTitle: 'Slack에 공유',
  connect: {
    description: 'Slack을 연결하면 이 노트를 채널에 보낼 수 있어요.',
    button: 'Slack 연결',
    connecting: '브라우저에서 계속해 주세요…',
    denied: '접근이 거부되어 Slack을 연결하지 못했습니다.',
    failed: 'Slack을 연결하지 못했습니다. 다시 시도해 주세요.',
  },
  connectedTo: 'Slack 연결됨 {{team}}',
  disconnect: '연결 해제',
  channel: {
    label: '채널',
    loading: '채널 불러오는 중…',
    loadFailed: '채널을 불러오지 못했습니다.',
    empty: '이 Slack 워크스페이스에는 보낼 수 있는 채널이 없습니다.',
    placeholder: '채널 선택',
    privateBadge: '비공개',
  },
  summary: {
    label: '요약',
    regenerate: '다시 쓰기',
    generating: '요약 쓰는 중…',
    placeholder: '노트에 대해 간단히 적어 보세요...',

    // why there is no summary; the message can be sent all the same
    noteNotFound: '노트가 더 이상 없습니다.',
    noContent: '아직 노트에 요약할 내용이 없습니다.',
    generationFailed: '요약을 쓰지 못했습니다. 직접 입력해 주세요.',
    extraAiOff: '설정에서 메시지용 AI 요약이 꺼져 있습니다. 직접 입력해 주세요.',
    quotaExceeded: 'AI 사용량 한도에 도달했습니다. 직접 입력해 주세요.',
  },
  cancel: '취소',
  send: '보내기',
  sending: '보내는 중…',
  sendSuccess: 'Slack에 보냈습니다',
  error: {
    notInChannel: '아직 Orvo가 이 채널에 없습니다. Slack에서 채널에 Orvo 앱을 추가한 뒤 다시 시도해 주세요.',
    notConnected: 'Slack 연결이 해제되었습니다. 다시 연결해 주세요.',
    channelNotFound: '더 이상 없는 채널입니다. 다른 채널을 선택해 주세요.',
    shareFailed: '노트 링크를 만들지 못했습니다. 다시 시도해 주세요.',
    generic: '노트를 Slack에 보내지 못했습니다. 다시 시도해 주세요.',
  },
};
