import type { Translation } from '../text-table.ts';
import type { enShare } from './en.ts';

export const zhHantShare: Translation<typeof enShare> = {
  // what is only on this device moves to an account before it is shared
  deviceShareTitle: '要先移到你的帳號嗎？',
  deviceShareDescription: '它只儲存在此裝置上。移到帳號後即可分享。',
  copy: '複製連結',
  copySuccess: '連結已複製',

  // everything the user shares
  myShares: {
    loading: '正在載入你分享的內容',
    title: '已分享的筆記',
    subtitle: '你透過連結分享的筆記和資料夾',
    emptyTitle: '還沒有分享任何內容',
    emptyDescription: '你分享的筆記和資料夾會顯示在這裡。',
    noteCount_one: '{{count}} 則筆記',
    noteCount_other: '{{count}} 則筆記',
    loadError: '無法載入你分享的內容',
    openFailed: '無法開啟連結',
    visibilityChanged: '可見範圍已變更',
    visibilityUpdateFailed: '無法變更可見範圍',
    moreActions: '更多',
    copyLink: '複製連結',
    copied: '連結已複製',
    copyFailed: '無法複製連結',
    visibility: '可見範圍',
    unlisted: '知道連結的任何人',
    public: '公開',
    private: '僅自己',
    publicDescription: '任何人都能找到，即使沒有連結',
    cancel: '取消',
    apply: '套用',
  },

  // the dialogs that share a note or a folder
  dialog: {
    shareNote: '分享筆記',
    shareFolder: '分享資料夾',
    loading: '正在準備筆記…',
    noteMissing: '此筆記已不存在。',
    nothingToShare: '此筆記還沒有可分享的內容。',
    contents: '要分享的內容',
    create: '建立連結',
    creating: '正在建立連結…',
    update: '更新',
    updating: '正在更新…',
    upToDate: '連結顯示的是最新版本。',
    outOfDate: '分享後筆記已有變更。',
    stopSharing: '停止分享',
    stopSharingTitle: '要停止分享此資料夾嗎？',
    stopSharingDescription: '它的連結和其中筆記的連結都會失效。',
    folderProgress: '{{processed}} / {{total}} 則筆記',
  },

  // parts of a note, by the codes that a share stores
  component: {
    transcript: '逐字稿',
    summary: '摘要',
    slides: '投影片',
    meeting_notes: '筆記',
    memo: '備忘錄',
    audio: '錄音',
    slideAnnotations: '投影片備忘錄和留言',
  },
  errorCollectingData: '無法載入筆記，請再試一次。',
  errorCreatingShare: '無法建立連結，請再試一次。',
  errorUpdatingShare: '無法更新連結，請再試一次。',
  errorSlidesUpload: '筆記已分享，但無法上傳投影片。',
  errorAudioUpload: '筆記已分享，但無法上傳錄音。',
  errorImagesUpload: '筆記已分享，但無法上傳圖片。',
  folderSharePartialFail_one: '資料夾已分享，但有 {{count}} 則筆記無法包含在內。',
  folderSharePartialFail_other: '資料夾已分享，但有 {{count}} 則筆記無法包含在內。',

  // why a folder couldn't be shared, by error code
  folderError: {
    not_authenticated: '登入後即可分享此資料夾。',
    folder_not_found: '此資料夾已不存在。',
    no_data_to_share: '此資料夾還沒有可分享的內容。',
    network_error: '無法分享資料夾。請檢查網路連線後再試一次。',
  },
};
