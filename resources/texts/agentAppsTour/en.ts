import type { TextTable } from '../text-table.ts';

/** The animated tour of AI apps that work with the notes: sample notes, questions, and answers. */
export const enAgentAppsTour = {
  // labels of the five scenes
  sceneMeeting: 'Ask about a meeting',
  sceneSubtitles: 'Make subtitles',
  sceneFixWords: 'Fix misheard words',
  sceneSpeakers: 'Name the speakers',
  sceneTranslate: 'Translate',

  // tabs of the note in every scene
  summary: 'Summary',
  transcript: 'Transcript',

  // questions about a meeting
  recent: 'Recent',
  mkt: 'Marketing meeting',
  c3: 'Photosynthesis',
  product: 'Product review',
  oneOnOne: '1:1 with Mina',
  sub1: 'Today · 32 min',
  m1: 'So the campaign starts on March 12.',
  m2: "Let's look at the photos next.",
  m3: 'The budget stays as it is.',
  m4: 'I like the second one best.',
  m5: 'Leo writes the newsletter by Friday.',
  ask1: "What did we decide in today's marketing meeting?",
  a0: 'You decided three things:',
  a1: '1. The campaign starts on March 12.',
  a2: '2. The budget stays as it is.',
  a3: '3. Leo writes the newsletter by Friday.',

  // a subtitle file made from a lecture
  lectures: 'Lectures',
  c2: 'Cells',
  stats: 'Statistics',
  sub2: 'Biology · 52 min',
  l1: 'Today we look at how plants make their food.',
  l2: 'This is called photosynthesis.',
  l3: 'It happens in the leaves and needs light.',
  l4: "Let's begin with the leaf.",
  ask2: 'Make a subtitle file from my photosynthesis lecture.',
  done2: 'Here are the subtitles for the whole lecture.',
  srtFile: 'photosynthesis.srt',
  min52: '52 min',
  srtMore: 'and 610 more',

  // misheard words corrected; {M} is the place of the misheard word
  lectureFolder: 'Biology',
  c1: 'What is life?',
  special: 'Guest lecture',
  f1: 'Leaves are green because of {M}.',
  f2: 'The light is caught by {M}.',
  f3: 'Air comes in through tiny openings.',
  f4: 'So remember the word {M}.',
  wrong: 'chlorine fill',
  right: 'chlorophyll',
  ask3: 'My biology notes say "{{wrong}}". Change it to "{{right}}".',
  done3: 'Done. I corrected it in 4 notes.',

  // speakers named
  thisWeek: 'This week',
  weekly: 'Weekly meeting',
  sub4: '3 speakers · 28 min',
  w1: 'Is the new version ready?',
  w2: 'Yes, we can test it today.',
  w3: 'Who has time for that?',
  w4: 'I do, right after lunch.',
  sp: 'Speaker {{n}}',
  n1: 'Mina',
  n2: 'Leo',
  n3: 'Sara',
  ask4: 'The speakers in the weekly meeting are Mina, Leo, and Sara. Add their names.',
  done4: 'Done. The transcript now shows their names.',

  // a transcript translated; the translations are in the language that trLang names
  original: 'Original',
  trLang: 'Spanish',
  tr1: 'Hoy vemos cómo las plantas fabrican su alimento.',
  tr2: 'Esto se llama fotosíntesis.',
  tr3: 'Ocurre en las hojas y necesita luz.',
  ask5: 'Translate my photosynthesis lecture into Spanish.',
  done5: 'Done. The translation is in your note, next to the original.',
} as const satisfies TextTable;
