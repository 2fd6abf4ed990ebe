/*
 * Gives the Simplified Chinese texts of the dialogs that the core shows itself. `coreDialogTexts`
 * lays them over the English ones, so a key left out here would show in English.
 */
import type { Translation } from '../text-table.ts';
import type { enCoreDialogs } from './en-dialogs.ts';

/**
 * In `unsavedText`, `quit` and `signOut` differ only by the closing 登录, which turns "quit" into
 * "sign out"; without it the two labels would read the same. `startupLogs.detail` has the same
 * wording as `generic.detail` in the texts of the database start, but each is a string of its own.
 */
export const zhHansCoreDialogs: Translation<typeof enCoreDialogs> = {
  localAccountData: {
    title: '此设备上的账户数据',
    description: '已退出登录的账户，其笔记仍保留在此设备上。你可以在这里移除它们。已同步的笔记会保留在云端。',
    action: '从此设备移除',
    removed: '已从此设备移除账户数据',
    failed: '无法移除账户数据。可能还有笔记尚未同步。',
    confirm: '此账户的笔记、录音和文件将从此设备移除。未同步到云端的内容会丢失。',
    cancel: '取消',
  },
  legacyKeywordRecovery: {
    title: '找回以前的关键词',
    restored: '已找回以前的关键词',
    missing: '此笔记没有以前的关键词',
    failed: '无法找回以前的关键词',
    detail: '旧版本的 Orvo 在此设备上保存了此笔记的关键词。请仅在它们属于此账户时导入。',
    account: '账户',
    note: '笔记',
    device: '此设备',
    cancel: '取消',
    import: '导入',
  },
  startupLogs: {
    title: 'Orvo 无法启动',
    detail: '你的笔记仍在此设备上。请重新启动 Orvo；如果问题持续出现，请向我们发送日志。',
    disclosure: '日志可帮助我们找到原因，其中包含技术信息和你登录所用的邮箱地址。',
    close: '关闭',
    send: '发送日志',
    update: '更新 Orvo',
    sent: '日志已发送，谢谢。',
    failed: '无法发送日志',
    failureDetail: '请检查网络连接，然后重新启动 Orvo 再发送。',
    updatingTitle: '正在更新 Orvo',
    updatingMessage: '正在安装更新…',
    updatingDetail: '完成后 Orvo 会自动重新启动。',
  },
  authStorageStartup: {
    title: 'Orvo 无法打开你的登录信息',
    message: '你的账户保存在此设备上，但 Orvo 无法解锁。',
    detail: '请解锁系统的密码存储，然后重试。你的笔记不受影响。',
    retry: '重试',
    close: '退出 Orvo',
  },

  // Asked before quitting while a text isn't saved
  unsavedText: {
    message: '部分文字未能保存',
    detail: '磁盘可能已满。请释放空间，或将文字另存为其他位置的文件。',
    saveAsFile: '另存为文件…',
    quit: '不保存并退出',
    signOut: '不保存并退出登录',
    goBack: '返回',
    untitled: '无标题笔记',
  },
  quitWhileRecording: {
    message: '仍在录音',
    detail: '如果退出，Orvo 会停止录音并保存。',
    goOn: '继续录音',
    quit: '停止并退出',
  },
};
