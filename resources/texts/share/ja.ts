/*
 * Holds the Japanese wording for sharing notes and folders by link, for the list of shared items
 * and for failures. The names for the parts of a note agree with those in `jaNotion`, such as
 * 文字起こし for the transcript and 要約 for the summary, so a change of term belongs in both tables.
 */
import type { Translation } from '../text-table.ts';
import type { enShare } from './en.ts';

/**
 * Japanese nouns don't change with number, so the `_one` and `_other` texts are identical, yet
 * both keys stay because the table follows the English one. `folderProgress` names the total
 * first, the reverse of English: with `processed` 3 and `total` 12 it reads "12件中3件のノート". Swapping
 * the two names would still compile as text but report the wrong progress. The upload errors first
 * say that the note was shared, then which part is absent.
 */
export const jaShare: Translation<typeof enShare> = {
  // what is only on this device moves to an account before it is shared
  deviceShareTitle: '先にアカウントに移動しますか？',
  deviceShareDescription: 'このデバイスにしかありません。アカウントに入れると、そこから共有できます。',
  copy: 'リンクをコピー',
  copySuccess: 'リンクをコピーしました',

  // everything the user shares
  myShares: {
    loading: '共有中のノートを読み込み中',
    title: '共有中のノート',
    subtitle: 'リンクで共有しているノートとフォルダ',
    emptyTitle: 'まだ何も共有していません',
    emptyDescription: '共有したノートとフォルダがここに表示されます。',
    noteCount_one: 'ノート{{count}}件',
    noteCount_other: 'ノート{{count}}件',
    loadError: '共有中のノートを読み込めませんでした',
    openFailed: 'リンクを開けませんでした',
    visibilityChanged: '公開範囲を変更しました',
    visibilityUpdateFailed: '公開範囲を変更できませんでした',
    moreActions: 'その他',
    copyLink: 'リンクをコピー',
    copied: 'リンクをコピーしました',
    copyFailed: 'リンクをコピーできませんでした',
    visibility: '公開範囲',
    unlisted: 'リンクを知っている全員',
    public: '公開',
    private: '自分だけ',
    publicDescription: 'リンクがなくても誰でも見つけられます',
    cancel: 'キャンセル',
    apply: '適用',
  },

  // the dialogs that share a note or a folder
  dialog: {
    shareNote: 'ノートを共有',
    shareFolder: 'フォルダを共有',
    loading: 'ノートを準備中…',
    noteMissing: 'このノートはもうありません。',
    nothingToShare: 'このノートには共有するものがまだありません。',
    contents: '共有する内容',
    create: 'リンクを作成',
    creating: 'リンクを作成中…',
    update: '更新',
    updating: '更新中…',
    upToDate: 'リンクには最新の内容が表示されます。',
    outOfDate: '共有したあとにノートが変更されています。',
    stopSharing: '共有を停止',
    stopSharingTitle: 'このフォルダの共有を停止しますか？',
    stopSharingDescription: 'フォルダとその中のノートのリンクが使えなくなります。',
    folderProgress: '{{total}}件中{{processed}}件のノート',
  },

  // parts of a note, by the codes that a share stores
  component: {
    transcript: '文字起こし',
    summary: '要約',
    slides: 'スライド',
    meeting_notes: 'ノート',
    memo: 'メモ',
    audio: '録音',
    slideAnnotations: 'スライドのメモとコメント',
  },
  errorCollectingData: 'ノートを読み込めませんでした。もう一度お試しください。',
  errorCreatingShare: 'リンクを作成できませんでした。もう一度お試しください。',
  errorUpdatingShare: 'リンクを更新できませんでした。もう一度お試しください。',
  errorSlidesUpload: 'ノートは共有しましたが、スライドをアップロードできませんでした。',
  errorAudioUpload: 'ノートは共有しましたが、録音をアップロードできませんでした。',
  errorImagesUpload: 'ノートは共有しましたが、画像をアップロードできませんでした。',
  folderSharePartialFail_one: 'フォルダは共有しましたが、{{count}}件のノートを含められませんでした。',
  folderSharePartialFail_other: 'フォルダは共有しましたが、{{count}}件のノートを含められませんでした。',

  // why a folder couldn't be shared, by error code
  folderError: {
    not_authenticated: 'このフォルダを共有するにはログインしてください。',
    folder_not_found: 'このフォルダはもうありません。',
    no_data_to_share: 'このフォルダには共有するものがまだありません。',
    network_error: 'フォルダを共有できませんでした。インターネット接続を確認して、もう一度お試しください。',
  },
};
