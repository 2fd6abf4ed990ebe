import type { Translation } from '../text-table.ts';
import type { enAgentAppsTour } from './en.ts';

export const koAgentAppsTour: Translation<typeof enAgentAppsTour> = {
  // labels of the five scenes
  sceneMeeting: '회의 질문하기',
  sceneSubtitles: '자막 만들기',
  sceneFixWords: '잘못 들은 말 고치기',
  sceneSpeakers: '화자 이름 넣기',
  sceneTranslate: '번역하기',

  // tabs of the note in every scene
  summary: '요약',
  transcript: '음성 기록',

  // questions about a meeting
  recent: '최근',
  mkt: '마케팅 회의',
  c3: '광합성',
  product: '제품 리뷰',
  oneOnOne: '민아님과 1:1',
  sub1: '오늘 · 32분',
  m1: '그럼 캠페인은 3월 12일에 시작할게요.',
  m2: '이제 사진을 볼까요?',
  m3: '예산은 그대로 유지합니다.',
  m4: '저는 두 번째가 제일 좋아요.',
  m5: '뉴스레터는 도윤님이 금요일까지 써 주세요.',
  ask1: '오늘 마케팅 회의에서 뭘 정했지?',
  a0: '세 가지를 정했어요:',
  a1: '1. 캠페인은 3월 12일에 시작해요.',
  a2: '2. 예산은 그대로 유지해요.',
  a3: '3. 뉴스레터는 도윤님이 금요일까지 써요.',

  // a subtitle file made from a lecture
  lectures: '강의',
  c2: '세포',
  stats: '통계학',
  sub2: '생물학 · 52분',
  l1: '오늘은 식물이 양분을 만드는 방법을 알아봅니다.',
  l2: '이 과정을 광합성이라고 해요.',
  l3: '잎에서 일어나고 빛이 필요합니다.',
  l4: '먼저 잎부터 살펴볼게요.',
  ask2: '광합성 강의로 자막 파일을 만들어 줘.',
  done2: '강의 전체 자막을 만들었어요.',
  srtFile: '광합성.srt',
  min52: '52분',
  srtMore: '외 610개',

  // misheard words corrected; {M} is the place of the misheard word
  lectureFolder: '생물학',
  c1: '생명이란?',
  special: '특강',
  f1: '잎이 초록색인 이유는 {M} 때문이에요.',
  f2: '빛은 {M}에 흡수됩니다.',
  f3: '공기는 작은 구멍으로 들어와요.',
  f4: '그러니 {M}, 꼭 기억하세요.',
  wrong: '염록소',
  right: '엽록소',
  ask3: '생물학 노트에 "{{wrong}}"라고 적힌 걸 "{{right}}"로 고쳐 줘.',
  done3: '노트 4개에서 모두 고쳤어요.',

  // speakers named
  thisWeek: '이번 주',
  weekly: '주간 회의',
  sub4: '화자 3명 · 28분',
  w1: '새 버전은 준비됐나요?',
  w2: '네, 오늘 테스트할 수 있어요.',
  w3: '누가 시간이 되세요?',
  w4: '제가 점심 먹고 바로 할게요.',
  sp: '화자 {{n}}',
  n1: '민아',
  n2: '도윤',
  n3: '서연',
  ask4: '주간 회의의 화자는 민아, 도윤, 서연이야. 이름을 넣어 줘.',
  done4: '음성 기록에 이름을 넣었어요.',

  // a transcript translated; the translations are in the language that trLang names
  original: '원문',
  trLang: '영어',
  tr1: 'Today we look at how plants make their food.',
  tr2: 'This is called photosynthesis.',
  tr3: 'It happens in the leaves and needs light.',
  ask5: '광합성 강의를 영어로 번역해 줘.',
  done5: '번역을 노트의 원문 옆에 넣었어요.',
};
