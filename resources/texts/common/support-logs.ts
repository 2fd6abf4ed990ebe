import type { TextTable, Translation } from '../text-table.ts';

const en = {
  title: 'Send logs',
  description:
    "If something isn't working, the logs help us find the cause. They hold technical details and the email addresses you're signed in with.",
  send: 'Send',
  sending: 'Sending...',
  sent: 'Sent',
  noLogs: 'There are no logs to send yet.',
  timeout: 'Sending took too long. Try again.',
  rateLimited: "You've sent logs several times. Try again later.",
  unavailable: "Logs can't be received right now. Try again later.",
  error: "Couldn't send the logs. Try again.",
  settingsError: "Couldn't get the logs ready. Open the settings again.",
} as const satisfies TextTable;

const ko: Translation<typeof en> = {
  title: '로그 보내기',
  description:
    '문제가 생겼을 때 로그를 보내 주시면 원인을 찾는 데 도움이 됩니다. 로그에는 기술 정보와 로그인한 이메일 주소가 담겨 있습니다.',
  send: '보내기',
  sending: '보내는 중...',
  sent: '보냄',
  noLogs: '아직 보낼 로그가 없습니다.',
  timeout: '보내는 데 너무 오래 걸립니다. 다시 시도해 주세요.',
  rateLimited: '로그를 여러 번 보냈습니다. 나중에 다시 시도해 주세요.',
  unavailable: '지금은 로그를 받을 수 없습니다. 나중에 다시 시도해 주세요.',
  error: '로그를 보내지 못했습니다. 다시 시도해 주세요.',
  settingsError: '로그를 준비하지 못했습니다. 설정을 다시 열어 주세요.',
};

/** The texts of the support-log row in the settings: the section `supportLogs` of the common texts. */
export const supportLogMessages = { ko, en };
