import type { Translation } from '../text-table.ts';
import type { enAgentAppsTour } from './en.ts';

export const zhHantAgentAppsTour: Translation<typeof enAgentAppsTour> = {
  // labels of the five scenes
  sceneMeeting: '詢問會議內容',
  sceneSubtitles: '製作字幕',
  sceneFixWords: '改正聽錯的詞',
  sceneSpeakers: '標出說話者',
  sceneTranslate: '翻譯',

  // tabs of the note in every scene
  summary: '摘要',
  transcript: '逐字稿',

  // questions about a meeting
  recent: '最近',
  mkt: '行銷會議',
  c3: '光合作用',
  product: '產品審查',
  oneOnOne: '與雅婷面談',
  sub1: '今天 · 32 分鐘',
  m1: '那麼活動從 3 月 12 日開始。',
  m2: '接下來看看照片。',
  m3: '預算維持不變。',
  m4: '我最喜歡第二張。',
  m5: '志豪星期五前寫好電子報。',
  ask1: '今天的行銷會議決定了什麼？',
  a0: '你們決定了三件事：',
  a1: '1. 活動從 3 月 12 日開始。',
  a2: '2. 預算維持不變。',
  a3: '3. 志豪星期五前寫好電子報。',

  // a subtitle file made from a lecture
  lectures: '課程',
  c2: '細胞',
  stats: '統計學',
  sub2: '生物學 · 52 分鐘',
  l1: '今天我們來看植物如何製造養分。',
  l2: '這叫做光合作用。',
  l3: '它在葉子裡進行，需要光。',
  l4: '我們從葉子開始。',
  ask2: '用我的光合作用課程製作字幕檔。',
  done2: '這是整堂課的字幕。',
  srtFile: '光合作用.srt',
  min52: '52 分鐘',
  srtMore: '還有 610 條',

  // misheard words corrected; {M} is the place of the misheard word
  lectureFolder: '生物學',
  c1: '什麼是生命？',
  special: '客座講座',
  f1: '葉子是綠色的，因為有{M}。',
  f2: '吸收光的是{M}。',
  f3: '空氣從微小的開口進入。',
  f4: '所以請記住{M}這個詞。',
  wrong: '夜綠素',
  right: '葉綠素',
  ask3: '我的生物學筆記裡寫著「{{wrong}}」，請改成「{{right}}」。',
  done3: '好了，已在 4 則筆記中改正。',

  // speakers named
  thisWeek: '本週',
  weekly: '週會',
  sub4: '3 位說話者 · 28 分鐘',
  w1: '新版本好了嗎？',
  w2: '好了，今天就可以測試。',
  w3: '誰有時間？',
  w4: '我有，午餐後就做。',
  sp: '說話者 {{n}}',
  n1: '雅婷',
  n2: '志豪',
  n3: '怡君',
  ask4: '週會的說話者是雅婷、志豪和怡君，請標上姓名。',
  done4: '好了，逐字稿中已顯示他們的姓名。',

  // a transcript translated; the translations are in the language that trLang names
  original: '原文',
  trLang: '英文',
  tr1: 'Today we look at how plants make their food.',
  tr2: 'This is called photosynthesis.',
  tr3: 'It happens in the leaves and needs light.',
  ask5: '把我的光合作用課程翻譯成英文。',
  done5: '好了，譯文在你的筆記裡，就在原文旁邊。',
};
