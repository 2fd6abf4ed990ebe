/*
 * Holds the German texts of the animated tour, under the keys of the English table. That table is
 * imported as a type only, so loading the German texts doesn't load the English ones.
 */
import type { Translation } from '../text-table.ts';
import type { enAgentAppsTour } from './en.ts';

/**
 * Several texts quote each other and have to be changed together: `a1` to `a3` repeat what `m1`,
 * `m3` and `m5` say, `ask4` lists the names in `n1` to `n3`, and `ask5` names the language of
 * `trLang`, in which `tr1` to `tr3` render `l1` to `l3`. Placeholders in braces must keep their
 * spelling. With `wrong` and `right` put in, `ask3` speaks of „Chlor und Phil“ and „Chlorophyll“.
 * The sentences around {M} do without an article, so both wordings fit. The assistant is addressed
 * with du, while `a0` and `f4` speak to a group.
 */
export const deAgentAppsTour: Translation<typeof enAgentAppsTour> = {
  // labels of the five scenes
  sceneMeeting: 'Fragen stellen',
  sceneSubtitles: 'Untertitel erstellen',
  sceneFixWords: 'Korrigieren',
  sceneSpeakers: 'Sprecher benennen',
  sceneTranslate: 'Übersetzen',

  // tabs of the note in every scene
  summary: 'Zusammenfassung',
  transcript: 'Transkript',

  // questions about a meeting
  recent: 'Zuletzt',
  mkt: 'Marketing',
  c3: 'Fotosynthese',
  product: 'Produkt',
  oneOnOne: 'Mit Mina',
  sub1: 'Heute · 32 Min.',
  m1: 'Die Kampagne beginnt also am 12. März.',
  m2: 'Sehen wir uns als Nächstes die Fotos an.',
  m3: 'Das Budget bleibt, wie es ist.',
  m4: 'Mir gefällt das zweite am besten.',
  m5: 'Jonas schreibt bis Freitag den Newsletter.',
  ask1: 'Was haben wir im heutigen Marketing-Meeting entschieden?',
  a0: 'Ihr habt drei Dinge entschieden:',
  a1: '1. Die Kampagne beginnt am 12. März.',
  a2: '2. Das Budget bleibt, wie es ist.',
  a3: '3. Jonas schreibt bis Freitag den Newsletter.',

  // a subtitle file made from a lecture
  lectures: 'Vorlesungen',
  c2: 'Zellen',
  stats: 'Statistik',
  sub2: 'Biologie · 52 Min.',
  l1: 'Heute sehen wir uns an, wie Pflanzen ihre Nahrung herstellen.',
  l2: 'Das nennt man Fotosynthese.',
  l3: 'Sie geschieht in den Blättern und braucht Licht.',
  l4: 'Beginnen wir mit dem Blatt.',
  ask2: 'Mach aus meiner Vorlesung zur Fotosynthese eine Untertiteldatei.',
  done2: 'Hier sind die Untertitel für die ganze Vorlesung.',
  srtFile: 'fotosynthese.srt',
  min52: '52 Min.',
  srtMore: 'und 610 weitere',

  // misheard words corrected; {M} is the place of the misheard word
  lectureFolder: 'Biologie',
  c1: 'Was ist Leben?',
  special: 'Gastvorlesung',
  f1: 'Blätter sind grün wegen {M}.',
  f2: 'Das Licht wird eingefangen von {M}.',
  f3: 'Luft kommt durch winzige Öffnungen hinein.',
  f4: 'Merkt euch also das Wort {M}.',
  wrong: 'Chlor und Phil',
  right: 'Chlorophyll',
  ask3: 'In meinen Biologienotizen steht „{{wrong}}“. Ändere das in „{{right}}“.',
  done3: 'Erledigt. Ich habe es in 4 Notizen korrigiert.',

  // speakers named
  thisWeek: 'Diese Woche',
  weekly: 'Wochentreffen',
  sub4: '3 Sprecher · 28 Min.',
  w1: 'Ist die neue Version fertig?',
  w2: 'Ja, wir können sie heute testen.',
  w3: 'Wer hat dafür Zeit?',
  w4: 'Ich, gleich nach dem Mittagessen.',
  sp: 'Sprecher {{n}}',
  n1: 'Mina',
  n2: 'Jonas',
  n3: 'Sara',
  ask4: 'Im Wochentreffen sprechen Mina, Jonas und Sara. Trage ihre Namen ein.',
  done4: 'Erledigt. Im Transkript stehen jetzt ihre Namen.',

  // a transcript translated; the translations are in the language that trLang names
  original: 'Original',
  trLang: 'Spanisch',
  tr1: 'Hoy vemos cómo las plantas fabrican su alimento.',
  tr2: 'Esto se llama fotosíntesis.',
  tr3: 'Ocurre en las hojas y necesita luz.',
  ask5: 'Übersetze meine Vorlesung zur Fotosynthese ins Spanische.',
  done5: 'Erledigt. Die Übersetzung steht in deiner Notiz neben dem Original.',
};
