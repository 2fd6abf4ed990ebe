import type { Translation } from '../text-table.ts';
import type { enShare } from './en.ts';

export const zhHansShare: Translation<typeof enShare> = {
  // what is only on this device moves to an account before it is shared
  deviceShareTitle: '先移到你的账户？',
  deviceShareDescription: '它只保存在此设备上。移到账户后即可分享。',
  copy: '复制链接',
  copySuccess: '链接已复制',

  // everything the user shares
  myShares: {
    loading: '正在加载你分享的内容',
    title: '已分享的笔记',
    subtitle: '你通过链接分享的笔记和文件夹',
    emptyTitle: '还没有分享任何内容',
    emptyDescription: '你分享的笔记和文件夹会显示在这里。',
    noteCount_one: '{{count}} 条笔记',
    noteCount_other: '{{count}} 条笔记',
    loadError: '无法加载你分享的内容',
    openFailed: '无法打开链接',
    visibilityChanged: '可见范围已更改',
    visibilityUpdateFailed: '无法更改可见范围',
    moreActions: '更多',
    copyLink: '复制链接',
    copied: '链接已复制',
    copyFailed: '无法复制链接',
    visibility: '可见范围',
    unlisted: '知道链接的任何人',
    public: '公开',
    private: '仅自己',
    publicDescription: '任何人都能找到，即使没有链接',
    cancel: '取消',
    apply: '应用',
  },

  // the dialogs that share a note or a folder
  dialog: {
    shareNote: '分享笔记',
    shareFolder: '分享文件夹',
    loading: '正在准备笔记…',
    noteMissing: '此笔记已不存在。',
    nothingToShare: '此笔记还没有可分享的内容。',
    contents: '要分享的内容',
    create: '创建链接',
    creating: '正在创建链接…',
    update: '更新',
    updating: '正在更新…',
    upToDate: '链接显示的是最新版本。',
    outOfDate: '分享后笔记已有更改。',
    stopSharing: '停止分享',
    stopSharingTitle: '停止分享此文件夹？',
    stopSharingDescription: '它的链接和其中笔记的链接都将失效。',
    folderProgress: '{{processed}} / {{total}} 条笔记',
  },

  // parts of a note, by the codes that a share stores
  component: {
    transcript: '转写',
    summary: '摘要',
    slides: '幻灯片',
    meeting_notes: '笔记',
    memo: '备注',
    audio: '录音',
    slideAnnotations: '幻灯片备注和评论',
  },
  errorCollectingData: '无法加载笔记，请重试。',
  errorCreatingShare: '无法创建链接，请重试。',
  errorUpdatingShare: '无法更新链接，请重试。',
  errorSlidesUpload: '笔记已分享，但无法上传幻灯片。',
  errorAudioUpload: '笔记已分享，但无法上传录音。',
  errorImagesUpload: '笔记已分享，但无法上传图片。',
  folderSharePartialFail_one: '文件夹已分享，但有 {{count}} 条笔记无法包含在内。',
  folderSharePartialFail_other: '文件夹已分享，但有 {{count}} 条笔记无法包含在内。',

  // why a folder couldn't be shared, by error code
  folderError: {
    not_authenticated: '登录后即可分享此文件夹。',
    folder_not_found: '此文件夹已不存在。',
    no_data_to_share: '此文件夹还没有可分享的内容。',
    network_error: '无法分享文件夹。请检查网络连接后重试。',
  },
};
