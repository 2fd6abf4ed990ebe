import type { Translation } from '../text-table.ts';
import type { enAgentAppsTour } from './en.ts';

export const jaAgentAppsTour: Translation<typeof enAgentAppsTour> = {
  // labels of the five scenes
  sceneMeeting: '会議について聞く',
  sceneSubtitles: '字幕を作る',
  sceneFixWords: '聞き間違いを直す',
  sceneSpeakers: '話者に名前を付ける',
  sceneTranslate: '翻訳する',

  // tabs of the note in every scene
  summary: '要約',
  transcript: '文字起こし',

  // questions about a meeting
  recent: '最近',
  mkt: 'マーケティング会議',
  c3: '光合成',
  product: '製品レビュー',
  oneOnOne: '美咲さんとの面談',
  sub1: '今日 · 32分',
  m1: 'では、キャンペーンは3月12日からですね。',
  m2: '次は写真を見てみましょう。',
  m3: '予算はこのままで。',
  m4: '私は2枚目が一番好きです。',
  m5: '健太さんが金曜日までにメルマガを書きます。',
  ask1: '今日のマーケティング会議で何が決まった？',
  a0: '決まったことは3つです:',
  a1: '1. キャンペーンは3月12日に始めます。',
  a2: '2. 予算はこのままにします。',
  a3: '3. 健太さんが金曜日までにメルマガを書きます。',

  // a subtitle file made from a lecture
  lectures: '講義',
  c2: '細胞',
  stats: '統計学',
  sub2: '生物学 · 52分',
  l1: '今日は、植物がどうやって養分を作るかを見ていきます。',
  l2: 'これを光合成といいます。',
  l3: '葉の中で行われ、光が必要です。',
  l4: 'まずは葉から始めましょう。',
  ask2: '光合成の講義から字幕ファイルを作って。',
  done2: '講義全体の字幕ができました。',
  srtFile: '光合成.srt',
  min52: '52分',
  srtMore: 'ほか610件',

  // misheard words corrected; {M} is the place of the misheard word
  lectureFolder: '生物学',
  c1: '生命とは何か',
  special: '特別講義',
  f1: '葉が緑色なのは{M}があるからです。',
  f2: '光を受け取るのは{M}です。',
  f3: '空気は小さな穴から入ります。',
  f4: 'ですから{M}という言葉を覚えてください。',
  wrong: '要力素',
  right: '葉緑素',
  ask3: '生物学のノートに{{wrong}}とあるので、{{right}}に直して。',
  done3: '4件のノートで直しました。',

  // speakers named
  thisWeek: '今週',
  weekly: '定例会議',
  sub4: '話者3人 · 28分',
  w1: '新しいバージョンはできましたか？',
  w2: 'はい、今日テストできます。',
  w3: '時間がある人は？',
  w4: '私がお昼のあとすぐにやります。',
  sp: '話者{{n}}',
  n1: '美咲',
  n2: '健太',
  n3: '由美',
  ask4: '定例会議の話者は美咲、健太、由美です。名前を入れて。',
  done4: '文字起こしに名前を入れました。',

  // a transcript translated; the translations are in the language that trLang names
  original: '原文',
  trLang: '英語',
  tr1: 'Today we look at how plants make their food.',
  tr2: 'This is called photosynthesis.',
  tr3: 'It happens in the leaves and needs light.',
  ask5: '光合成の講義を英語に翻訳して。',
  done5: '翻訳をノートに入れました。原文の隣にあります。',
};
