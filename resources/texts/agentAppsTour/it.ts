/*
 * Supplies the Italian wording for the five-scene tour as one flat constant, with nothing computed
 * when it is loaded. The photosynthesis lecture links several scenes: its title, spoken lines,
 * subtitle file name, misheard word and translated lines share one subject. The cast is shared
 * too, since the people named in the speaker scene also turn up in the meeting scene. A change of
 * subject or of a name has to be carried through all of these entries, or the scenes stop agreeing
 * with each other.
 */
import type { Translation } from '../text-table.ts';
import type { enAgentAppsTour } from './en.ts';

/**
 * Giulia appears in oneOnOne, n1 and ask4, and Luca in m5, a3, n2 and ask4, so rename them
 * together. With “clorofilla” put at {M}, f2 reads “La luce è catturata dalla clorofilla.”; the
 * articles in f1 and f2 are feminine and fit only such a noun. In sp the mark {{n}} keeps its
 * name, so 2 gives “Voce 2”. The length 52 min stands in both sub2 and min52. Strings with a
 * straight apostrophe, such as m3, use double quotes, because the apostrophe would end a
 * single-quoted string.
 */
export const itAgentAppsTour: Translation<typeof enAgentAppsTour> = {
  // labels of the five scenes
  sceneMeeting: 'Fare domande',
  sceneSubtitles: 'Creare sottotitoli',
  sceneFixWords: 'Correggere',
  sceneSpeakers: 'Dare un nome',
  sceneTranslate: 'Tradurre',

  // tabs of the note in every scene
  summary: 'Riassunto',
  transcript: 'Trascrizione',

  // questions about a meeting
  recent: 'Recenti',
  mkt: 'Marketing',
  c3: 'Fotosintesi',
  product: 'Prodotto',
  oneOnOne: 'Con Giulia',
  sub1: 'Oggi · 32 min',
  m1: 'Allora la campagna inizia il 12 marzo.',
  m2: 'Adesso guardiamo le foto.',
  m3: "Il budget resta com'è.",
  m4: 'A me piace di più la seconda.',
  m5: 'Luca scrive la newsletter entro venerdì.',
  ask1: 'Che cosa abbiamo deciso nella riunione marketing di oggi?',
  a0: 'Avete deciso tre cose:',
  a1: '1. La campagna inizia il 12 marzo.',
  a2: "2. Il budget resta com'è.",
  a3: '3. Luca scrive la newsletter entro venerdì.',

  // a subtitle file made from a lecture
  lectures: 'Lezioni',
  c2: 'Le cellule',
  stats: 'Statistica',
  sub2: 'Biologia · 52 min',
  l1: 'Oggi vediamo come le piante producono il loro nutrimento.',
  l2: 'Questa si chiama fotosintesi.',
  l3: 'Avviene nelle foglie e ha bisogno di luce.',
  l4: 'Cominciamo dalla foglia.',
  ask2: 'Crea un file di sottotitoli dalla mia lezione sulla fotosintesi.',
  done2: 'Ecco i sottotitoli di tutta la lezione.',
  srtFile: 'fotosintesi.srt',
  min52: '52 min',
  srtMore: 'e altri 610',

  // misheard words corrected; {M} is the place of the misheard word
  lectureFolder: 'Biologia',
  c1: 'La vita',
  special: 'Conferenza',
  f1: 'Le foglie sono verdi per la {M}.',
  f2: 'La luce è catturata dalla {M}.',
  f3: "L'aria entra da minuscole aperture.",
  f4: 'Quindi ricordate la parola {M}.',
  wrong: 'clora fila',
  right: 'clorofilla',
  ask3: "Nelle mie note di biologia c'è scritto «{{wrong}}». Cambialo in «{{right}}».",
  done3: "Fatto. L'ho corretto in 4 note.",

  // speakers named
  thisWeek: 'Questa settimana',
  weekly: 'Riunione settimanale',
  sub4: '3 persone · 28 min',
  w1: 'La nuova versione è pronta?',
  w2: 'Sì, possiamo provarla oggi.',
  w3: 'Chi ha tempo per farlo?',
  w4: 'Io, subito dopo pranzo.',
  sp: 'Voce {{n}}',
  n1: 'Giulia',
  n2: 'Luca',
  n3: 'Sara',
  ask4: 'Nella riunione settimanale parlano Giulia, Luca e Sara. Aggiungi i loro nomi.',
  done4: 'Fatto. Ora la trascrizione mostra i loro nomi.',

  // a transcript translated; the translations are in the language that trLang names
  original: 'Originale',
  trLang: 'Spagnolo',
  tr1: 'Hoy vemos cómo las plantas fabrican su alimento.',
  tr2: 'Esto se llama fotosíntesis.',
  tr3: 'Ocurre en las hojas y necesita luz.',
  ask5: 'Traduci in spagnolo la mia lezione sulla fotosintesi.',
  done5: "Fatto. La traduzione è nella tua nota, accanto all'originale.",
};
