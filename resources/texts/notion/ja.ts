/*
 * Holds the Japanese wording for connecting to Notion, picking a page there and exporting a note
 * beneath it. Most strings are read in the app, but those under `section` end up in the exported
 * page itself. Failure messages are keyed by code under `error`, with `generic` worded for a
 * failure that has no closer description.
 */
import type { Translation } from '../text-table.ts';
import type { enNotion } from './en.ts';

/**
 * Key names and the names in double braces are shared with the other languages, so translate just
 * the text around them. With `number` 2, `speaker` gives 話者2, without the space that Korean and
 * Chinese put there.
 */
export const jaNotion: Translation<typeof enNotion> = {
  exportToNotion: 'Notionに書き出す',
  connect: {
    description: 'Notionに接続すると、このノートをページとして書き出せます。',
    button: 'Notionに接続',
    connecting: 'ブラウザで続けてください…',
    denied: 'アクセスが拒否されたため、Notionに接続しませんでした。',
    failed: 'Notionに接続できませんでした。もう一度お試しください。',
  },
  connectedTo: 'Notionの{{workspace}}に接続しています',
  disconnect: '接続を解除',
  page: {
    label: 'このページの下に書き出す',
    searchPlaceholder: 'ページを検索...',
    loading: 'ページを読み込み中…',
    loadFailed: 'ページを読み込めませんでした。',
    empty: 'ページが見つかりません。NotionでOrvoにページへのアクセスを許可してください。',
    untitled: '無題',
  },
  contents: '書き出す内容',
  useTabs: 'ノートの各部分をタブにする',
  cancel: 'キャンセル',
  export: '書き出す',
  exporting: '書き出し中…',
  exportSuccess: 'Notionに書き出しました',

  // headings inside the exported page
  section: {
    summary: '要約',
    note: 'ノート',
    transcript: '文字起こし',
    memo: 'メモ',
    slides: 'スライド',
    speaker: '話者{{number}}',
    slideFile: 'スライド',
    slideMemo: 'スライド{{number}}のメモ',
    slideComments: 'スライド{{number}}のコメント',
  },

  // by error code
  error: {
    not_connected: 'Notionの接続が切れています。もう一度接続してください。',
    not_authenticated: 'Notionに書き出すにはOrvoにログインしてください。',
    invalid_request: 'Notionがこのノートを受け付けませんでした。書き出す内容を減らしてみてください。',
    rate_limited: 'Notionが混み合っています。しばらくしてからもう一度お試しください。',
    no_content: 'このノートには書き出すものがまだありません。',
    note_not_found: 'このノートはもうありません。',
    network_error: 'ノートを書き出せませんでした。インターネット接続を確認して、もう一度お試しください。',
    generic: 'ノートを書き出せませんでした。もう一度お試しください。',
  },
};
