/*
 * Holds the Korean wording for sharing notes and folders by link, for the list of shared items and
 * for failures. Explanations mostly use the softer 요 endings, while results and errors use 습니다, so
 * a new text should follow others of its kind. The parts of a note are named as in `koNotion`.
 */
import type { Translation } from '../text-table.ts';
import type { enShare } from './en.ts';

/**
 * The singular and plural texts are the same because the counter 개 fits any number: a `count` of 1
 * gives "노트 1개" and 5 gives "노트 5개". `folderProgress` puts the total before the part, so
 * `processed` 3 and `total` 12 read "노트 12개 중 3개"; keep the names with their roles when rewording
 * it. `component` and `folderError` are keyed by codes, which must not be translated or respelled.
 */
export const koShare: Translation<typeof enShare> = {
  // what is only on this device moves to an account before it is shared
  deviceShareTitle: '먼저 계정으로 옮기시겠어요?',
  deviceShareDescription: '이 기기에만 있는 항목이에요. 계정으로 옮기면 공유할 수 있어요.',
  copy: '링크 복사',
  copySuccess: '링크를 복사했습니다',

  // everything the user shares
  myShares: {
    loading: '공유한 항목 불러오는 중',
    title: '공유한 노트',
    subtitle: '링크로 공유한 노트와 폴더',
    emptyTitle: '아직 공유한 항목이 없어요',
    emptyDescription: '노트나 폴더를 공유하면 여기에 표시돼요.',
    noteCount_one: '노트 {{count}}개',
    noteCount_other: '노트 {{count}}개',
    loadError: '공유한 항목을 불러오지 못했습니다',
    openFailed: '링크를 열지 못했습니다',
    visibilityChanged: '공개 범위를 변경했습니다',
    visibilityUpdateFailed: '공개 범위를 변경하지 못했습니다',
    moreActions: '더 보기',
    copyLink: '링크 복사',
    copied: '링크를 복사했습니다',
    copyFailed: '링크를 복사하지 못했습니다',
    visibility: '공개 범위',
    unlisted: '링크가 있는 사람',
    public: '전체 공개',
    private: '나만 보기',
    publicDescription: '링크가 없어도 누구나 찾을 수 있어요',
    cancel: '취소',
    apply: '적용',
  },

  // the dialogs that share a note or a folder
  dialog: {
    shareNote: '노트 공유',
    shareFolder: '폴더 공유',
    loading: '노트 준비 중…',
    noteMissing: '노트가 더 이상 없습니다.',
    nothingToShare: '아직 노트에 공유할 내용이 없습니다.',
    contents: '공유할 내용',
    create: '링크 만들기',
    creating: '링크 만드는 중…',
    update: '업데이트',
    updating: '업데이트 중…',
    upToDate: '링크에 최신 내용이 표시돼요.',
    outOfDate: '공유한 뒤 노트가 변경되었어요.',
    stopSharing: '공유 중지',
    stopSharingTitle: '폴더 공유를 중지할까요?',
    stopSharingDescription: '폴더 링크와 그 안의 노트 링크가 더 이상 열리지 않아요.',
    folderProgress: '노트 {{total}}개 중 {{processed}}개',
  },

  // parts of a note, by the codes that a share stores
  component: {
    transcript: '음성 기록',
    summary: '요약',
    slides: '슬라이드',
    meeting_notes: '노트',
    memo: '메모',
    audio: '녹음',
    slideAnnotations: '슬라이드 메모와 댓글',
  },
  errorCollectingData: '노트를 불러오지 못했습니다. 다시 시도해 주세요.',
  errorCreatingShare: '링크를 만들지 못했습니다. 다시 시도해 주세요.',
  errorUpdatingShare: '링크를 업데이트하지 못했습니다. 다시 시도해 주세요.',
  errorSlidesUpload: '노트는 공유했지만 슬라이드를 업로드하지 못했습니다.',
  errorAudioUpload: '노트는 공유했지만 녹음을 업로드하지 못했습니다.',
  errorImagesUpload: '노트는 공유했지만 이미지를 업로드하지 못했습니다.',
  folderSharePartialFail_one: '폴더는 공유했지만 노트 {{count}}개를 포함하지 못했습니다.',
  folderSharePartialFail_other: '폴더는 공유했지만 노트 {{count}}개를 포함하지 못했습니다.',

  // why a folder couldn't be shared, by error code
  folderError: {
    not_authenticated: '폴더를 공유하려면 로그인해 주세요.',
    folder_not_found: '폴더가 더 이상 없습니다.',
    no_data_to_share: '아직 폴더에 공유할 내용이 없습니다.',
    network_error: '폴더를 공유하지 못했습니다. 인터넷 연결을 확인한 뒤 다시 시도해 주세요.',
  },
};
