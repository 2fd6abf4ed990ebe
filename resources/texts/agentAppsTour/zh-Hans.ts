import type { Translation } from '../text-table.ts';
import type { enAgentAppsTour } from './en.ts';

export const zhHansAgentAppsTour: Translation<typeof enAgentAppsTour> = {
  // labels of the five scenes
  sceneMeeting: '询问会议内容',
  sceneSubtitles: '制作字幕',
  sceneFixWords: '改正听错的词',
  sceneSpeakers: '标出说话人',
  sceneTranslate: '翻译',

  // tabs of the note in every scene
  summary: '摘要',
  transcript: '转写',

  // questions about a meeting
  recent: '最近',
  mkt: '市场会议',
  c3: '光合作用',
  product: '产品评审',
  oneOnOne: '与小雅面谈',
  sub1: '今天 · 32 分钟',
  m1: '那么活动从 3 月 12 日开始。',
  m2: '接下来看看照片。',
  m3: '预算保持不变。',
  m4: '我最喜欢第二张。',
  m5: '子轩周五前写好宣传邮件。',
  ask1: '今天的市场会议决定了什么？',
  a0: '你们决定了三件事：',
  a1: '1. 活动从 3 月 12 日开始。',
  a2: '2. 预算保持不变。',
  a3: '3. 子轩周五前写好宣传邮件。',

  // a subtitle file made from a lecture
  lectures: '课程',
  c2: '细胞',
  stats: '统计学',
  sub2: '生物学 · 52 分钟',
  l1: '今天我们来看植物如何制造养分。',
  l2: '这叫做光合作用。',
  l3: '它在叶子里进行，需要光。',
  l4: '我们从叶子开始。',
  ask2: '用我的光合作用课程制作字幕文件。',
  done2: '这是整堂课的字幕。',
  srtFile: '光合作用.srt',
  min52: '52 分钟',
  srtMore: '还有 610 条',

  // misheard words corrected; {M} is the place of the misheard word
  lectureFolder: '生物学',
  c1: '什么是生命？',
  special: '客座讲座',
  f1: '叶子是绿色的，因为有{M}。',
  f2: '吸收光的是{M}。',
  f3: '空气从微小的开口进入。',
  f4: '所以请记住{M}这个词。',
  wrong: '夜绿素',
  right: '叶绿素',
  ask3: '我的生物学笔记里写着“{{wrong}}”，请改成“{{right}}”。',
  done3: '好了，已在 4 条笔记中改正。',

  // speakers named
  thisWeek: '本周',
  weekly: '周会',
  sub4: '3 位说话人 · 28 分钟',
  w1: '新版本好了吗？',
  w2: '好了，今天就可以测试。',
  w3: '谁有时间？',
  w4: '我有，午饭后就做。',
  sp: '说话人 {{n}}',
  n1: '小雅',
  n2: '子轩',
  n3: '思琪',
  ask4: '周会的说话人是小雅、子轩和思琪，请标上姓名。',
  done4: '好了，转写内容中已显示他们的姓名。',

  // a transcript translated; the translations are in the language that trLang names
  original: '原文',
  trLang: '英语',
  tr1: 'Today we look at how plants make their food.',
  tr2: 'This is called photosynthesis.',
  tr3: 'It happens in the leaves and needs light.',
  ask5: '把我的光合作用课程翻译成英语。',
  done5: '好了，译文在你的笔记里，就在原文旁边。',
};
