import type { Translation } from '../text-table.ts';
import type { enCoreDialogs } from './en-dialogs.ts';

export const koCoreDialogs: Translation<typeof enCoreDialogs> = {
  // Local data of accounts that are signed out
  localAccountData: {
    title: '이 기기의 계정 데이터',
    description:
      '로그아웃한 계정의 노트는 이 기기에 남아 있습니다. 여기에서 지울 수 있으며, 클라우드에 동기화된 노트는 그대로 유지됩니다.',
    action: '이 기기에서 지우기',
    removed: '계정 데이터를 이 기기에서 지웠습니다',
    failed: '계정 데이터를 지우지 못했습니다. 아직 동기화되지 않은 노트가 남아 있을 수 있습니다.',
    confirm:
      '이 기기에서 계정의 노트, 녹음, 파일을 모두 지웁니다. 클라우드에 동기화되지 않은 내용은 사라집니다.',
    cancel: '취소',
  },

  // Transcription keywords that an earlier version kept on the device
  legacyKeywordRecovery: {
    title: '이전 키워드 가져오기',
    restored: '이전 키워드를 가져왔습니다',
    missing: '이 노트에 저장된 이전 키워드가 없습니다',
    failed: '이전 키워드를 가져오지 못했습니다',
    detail:
      '이전 버전의 Orvo가 이 기기에 저장해 둔 키워드가 있습니다. 이 계정의 키워드가 맞을 때만 가져와 주세요.',
    account: '계정',
    note: '노트',
    device: '이 기기',
    cancel: '취소',
    import: '가져오기',
  },

  // The dialog of a start that failed
  startupLogs: {
    title: 'Orvo를 시작하지 못했습니다',
    detail: '노트는 이 기기에 그대로 있습니다. Orvo를 다시 시작해 보고, 문제가 계속되면 로그를 보내 주세요.',
    disclosure: '로그는 원인을 찾는 데 쓰이며, 기술 정보와 로그인한 이메일 주소가 담겨 있습니다.',
    close: '닫기',
    send: '로그 보내기',
    update: 'Orvo 업데이트',
    sent: '로그를 보냈습니다. 감사합니다.',
    failed: '로그를 보내지 못했습니다',
    failureDetail: '인터넷 연결을 확인한 뒤 Orvo를 다시 시작해서 보내 주세요.',
    updatingTitle: 'Orvo 업데이트',
    updatingMessage: '업데이트 설치 중…',
    updatingDetail: '설치가 끝나면 Orvo가 자동으로 다시 시작됩니다.',
  },

  // The dialog of a start that can't open the stored sign-in
  authStorageStartup: {
    title: '로그인 정보를 열 수 없습니다',
    message: '이 기기에 저장된 계정 정보의 잠금을 풀 수 없습니다.',
    detail: '시스템의 암호 저장소 잠금을 풀고 다시 시도해 주세요. 노트에는 영향이 없습니다.',
    retry: '다시 시도',
    close: 'Orvo 종료',
  },

  // Asked before quitting while a text isn't saved
  unsavedText: {
    message: '일부 텍스트를 저장하지 못했습니다',
    detail: '디스크가 가득 찼을 수 있습니다. 공간을 확보하거나 텍스트를 다른 곳에 파일로 저장하세요.',
    saveAsFile: '파일로 저장…',
    quit: '저장하지 않고 종료',
    signOut: '저장하지 않고 로그아웃',
    goBack: '돌아가기',
    untitled: '제목 없는 노트',
  },
  quitWhileRecording: {
    message: '아직 녹음 중입니다',
    detail: '종료하면 녹음을 멈추고 저장합니다.',
    goOn: '계속 녹음',
    quit: '녹음 멈추고 종료',
  },
};
