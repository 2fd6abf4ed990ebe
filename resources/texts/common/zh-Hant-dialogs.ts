/*
 * Gives the Traditional Chinese texts of the dialogs that the core shows itself. `coreDialogTexts`
 * lays them over the English ones, so a key left out here would show in English.
 */
import type { Translation } from '../text-table.ts';
import type { enCoreDialogs } from './en-dialogs.ts';

/**
 * Quitting is 結束 and signing out is 登出, which keeps the `quit` and `signOut` labels of
 * `unsavedText` apart. `close` means two things: it shuts the dialog in `startupLogs` (關閉) but
 * quits the app in `authStorageStartup` (結束 Orvo), so one label can't serve for both.
 */
export const zhHantCoreDialogs: Translation<typeof enCoreDialogs> = {
  localAccountData: {
    title: '此裝置上的帳號資料',
    description: '已登出的帳號，其筆記仍保留在此裝置上。你可以在這裡移除它們。已同步的筆記會保留在雲端。',
    action: '從此裝置移除',
    removed: '已從此裝置移除帳號資料',
    failed: '無法移除帳號資料。可能還有筆記尚未同步。',
    confirm: '此帳號的筆記、錄音和檔案將從此裝置移除。未同步到雲端的內容會遺失。',
    cancel: '取消',
  },
  legacyKeywordRecovery: {
    title: '找回以前的關鍵字',
    restored: '已找回以前的關鍵字',
    missing: '此筆記沒有以前的關鍵字',
    failed: '無法找回以前的關鍵字',
    detail: '舊版本的 Orvo 在此裝置上儲存了此筆記的關鍵字。請只在它們屬於此帳號時匯入。',
    account: '帳號',
    note: '筆記',
    device: '此裝置',
    cancel: '取消',
    import: '匯入',
  },
  startupLogs: {
    title: 'Orvo 無法啟動',
    detail: '你的筆記仍在此裝置上。請重新啟動 Orvo；如果問題持續發生，請將記錄檔傳送給我們。',
    disclosure: '記錄檔可協助我們找到原因，其中包含技術資訊和你登入所用的電子郵件地址。',
    close: '關閉',
    send: '傳送記錄檔',
    update: '更新 Orvo',
    sent: '記錄檔已傳送，謝謝。',
    failed: '無法傳送記錄檔',
    failureDetail: '請檢查網路連線，然後重新啟動 Orvo 再傳送。',
    updatingTitle: '正在更新 Orvo',
    updatingMessage: '正在安裝更新…',
    updatingDetail: '完成後 Orvo 會自動重新啟動。',
  },
  authStorageStartup: {
    title: 'Orvo 無法開啟你的登入資訊',
    message: '你的帳號儲存在此裝置上，但 Orvo 無法解鎖。',
    detail: '請解鎖系統的密碼儲存區，然後再試一次。你的筆記不受影響。',
    retry: '再試一次',
    close: '結束 Orvo',
  },

  // Asked before quitting while a text isn't saved
  unsavedText: {
    message: '部分文字未能儲存',
    detail: '磁碟可能已滿。請釋放空間，或將文字另存為其他位置的檔案。',
    saveAsFile: '另存為檔案…',
    quit: '不儲存並結束',
    signOut: '不儲存並登出',
    goBack: '返回',
    untitled: '未命名筆記',
  },
  quitWhileRecording: {
    message: '仍在錄音',
    detail: '如果結束，Orvo 會停止錄音並儲存。',
    goOn: '繼續錄音',
    quit: '停止並結束',
  },
};
