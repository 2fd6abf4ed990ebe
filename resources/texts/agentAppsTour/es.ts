/*
 * Holds the Spanish texts of the animated tour, under the keys of the English table, which is
 * imported for its type alone and isn't loaded at run time.
 */
import type { Translation } from '../text-table.ts';
import type { enAgentAppsTour } from './en.ts';

/**
 * The last scene differs from the other languages: notes that are already Spanish are translated
 * into English, so `trLang`, `ask5` and `tr1` to `tr3` must change together. The decisions in `a1`
 * to `a3` repeat `m1`, `m3` and `m5`, and `ask4` repeats the names of `n1` to `n3`. In `f1`, `f2`
 * and `f4` the words before {M} are feminine, to agree with «clorofila»; another word in `right`
 * may need other articles. With both values put in, `ask3` asks to change «cloro fila» to
 * «clorofila». `a0` and `f4` address a group in the vosotros form, whereas the requests to the
 * assistant use tú.
 */
export const esAgentAppsTour: Translation<typeof enAgentAppsTour> = {
  // labels of the five scenes
  sceneMeeting: 'Preguntar',
  sceneSubtitles: 'Crear subtítulos',
  sceneFixWords: 'Corregir',
  sceneSpeakers: 'Nombrar hablantes',
  sceneTranslate: 'Traducir',

  // tabs of the note in every scene
  summary: 'Resumen',
  transcript: 'Transcripción',

  // questions about a meeting
  recent: 'Recientes',
  mkt: 'Marketing',
  c3: 'Fotosíntesis',
  product: 'Producto',
  oneOnOne: 'Con Lucía',
  sub1: 'Hoy · 32 min',
  m1: 'Entonces la campaña empieza el 12 de marzo.',
  m2: 'Veamos ahora las fotos.',
  m3: 'El presupuesto se queda como está.',
  m4: 'A mí me gusta más la segunda.',
  m5: 'Mateo escribe el boletín antes del viernes.',
  ask1: '¿Qué decidimos en la reunión de marketing de hoy?',
  a0: 'Decidisteis tres cosas:',
  a1: '1. La campaña empieza el 12 de marzo.',
  a2: '2. El presupuesto se queda como está.',
  a3: '3. Mateo escribe el boletín antes del viernes.',

  // a subtitle file made from a lecture
  lectures: 'Clases',
  c2: 'Las células',
  stats: 'Estadística',
  sub2: 'Biología · 52 min',
  l1: 'Hoy veremos cómo las plantas fabrican su alimento.',
  l2: 'Esto se llama fotosíntesis.',
  l3: 'Ocurre en las hojas y necesita luz.',
  l4: 'Empecemos por la hoja.',
  ask2: 'Haz un archivo de subtítulos de mi clase sobre la fotosíntesis.',
  done2: 'Aquí tienes los subtítulos de toda la clase.',
  srtFile: 'fotosintesis.srt',
  min52: '52 min',
  srtMore: 'y 610 más',

  // misheard words corrected; {M} is the place of the misheard word
  lectureFolder: 'Biología',
  c1: '¿Qué es la vida?',
  special: 'Conferencia',
  f1: 'Las hojas son verdes por la {M}.',
  f2: 'La luz la capta la {M}.',
  f3: 'El aire entra por aberturas diminutas.',
  f4: 'Así que recordad la palabra {M}.',
  wrong: 'cloro fila',
  right: 'clorofila',
  ask3: 'En mis notas de biología pone «{{wrong}}». Cámbialo por «{{right}}».',
  done3: 'Hecho. Lo he corregido en 4 notas.',

  // speakers named
  thisWeek: 'Esta semana',
  weekly: 'Reunión semanal',
  sub4: '3 hablantes · 28 min',
  w1: '¿Está lista la nueva versión?',
  w2: 'Sí, podemos probarla hoy.',
  w3: '¿Quién tiene tiempo para eso?',
  w4: 'Yo, justo después de comer.',
  sp: 'Hablante {{n}}',
  n1: 'Lucía',
  n2: 'Mateo',
  n3: 'Sara',
  ask4: 'En la reunión semanal hablan Lucía, Mateo y Sara. Añade sus nombres.',
  done4: 'Hecho. La transcripción ya muestra sus nombres.',

  // a transcript translated; the translations are in the language that trLang names
  original: 'Original',
  trLang: 'Inglés',
  tr1: 'Today we look at how plants make their food.',
  tr2: 'This is called photosynthesis.',
  tr3: 'It happens in the leaves and needs light.',
  ask5: 'Traduce mi clase sobre la fotosíntesis al inglés.',
  done5: 'Hecho. La traducción está en tu nota, junto al original.',
};
