/*
 * Holds the French wording of a guided tour in five scenes: asking about a meeting, making
 * subtitles, fixing a misheard word, naming speakers and translating a lecture. It is plain data
 * with no logic, and both imports are type-only, so they vanish at run time and load no other
 * table. The entries depend on each other inside the table: what the user asks, what the note
 * shows and what the answer claims must tell one story. Editing one line therefore often means
 * editing its partners in the same scene, and sometimes in another.
 */
import type { Translation } from '../text-table.ts';
import type { enAgentAppsTour } from './en.ts';

/**
 * The answer lines a1 to a3 restate the meeting lines m1, m3 and m5, so a new date or name goes in
 * both. Camille in oneOnOne and Hugo in m5 return as n1 and n2, and ask4 spells out all three
 * names. The single-brace {M} sits after “la” in f1 and f2, so a replacement for “chlorophylle”
 * must suit that article; f3 has no mark. Double braces in ask3 carry the entry names wrong and
 * right and must stay untranslated. tr1 to tr3 render l1 to l3 in Spanish, which trLang and ask5
 * both name.
 */
export const frAgentAppsTour: Translation<typeof enAgentAppsTour> = {
  // labels of the five scenes
  sceneMeeting: 'Interroger',
  sceneSubtitles: 'Créer des sous-titres',
  sceneFixWords: 'Corriger',
  sceneSpeakers: 'Nommer les locuteurs',
  sceneTranslate: 'Traduire',

  // tabs of the note in every scene
  summary: 'Résumé',
  transcript: 'Transcription',

  // questions about a meeting
  recent: 'Récentes',
  mkt: 'Marketing',
  c3: 'Photosynthèse',
  product: 'Produit',
  oneOnOne: 'Avec Camille',
  sub1: 'Aujourd’hui · 32 min',
  m1: 'Donc la campagne commence le 12 mars.',
  m2: 'Regardons maintenant les photos.',
  m3: 'Le budget reste comme il est.',
  m4: 'Je préfère la deuxième.',
  m5: 'Hugo écrit la newsletter d’ici vendredi.',
  ask1: 'Qu’avons-nous décidé à la réunion marketing d’aujourd’hui ?',
  a0: 'Vous avez décidé trois choses :',
  a1: '1. La campagne commence le 12 mars.',
  a2: '2. Le budget reste comme il est.',
  a3: '3. Hugo écrit la newsletter d’ici vendredi.',

  // a subtitle file made from a lecture
  lectures: 'Cours',
  c2: 'Les cellules',
  stats: 'Statistiques',
  sub2: 'Biologie · 52 min',
  l1: 'Aujourd’hui, nous voyons comment les plantes fabriquent leur nourriture.',
  l2: 'C’est ce qu’on appelle la photosynthèse.',
  l3: 'Elle se passe dans les feuilles et demande de la lumière.',
  l4: 'Commençons par la feuille.',
  ask2: 'Crée un fichier de sous-titres à partir de mon cours sur la photosynthèse.',
  done2: 'Voici les sous-titres de tout le cours.',
  srtFile: 'photosynthese.srt',
  min52: '52 min',
  srtMore: 'et 610 autres',

  // misheard words corrected; {M} is the place of the misheard word
  lectureFolder: 'Biologie',
  c1: 'Le vivant',
  special: 'Conférence',
  f1: 'Les feuilles sont vertes grâce à la {M}.',
  f2: 'La lumière est captée par la {M}.',
  f3: 'L’air entre par de minuscules ouvertures.',
  f4: 'Retenez donc le mot {M}.',
  wrong: 'clore au fil',
  right: 'chlorophylle',
  ask3: 'Dans mes notes de biologie, il est écrit « {{wrong}} ». Remplace par « {{right}} ».',
  done3: 'C’est fait. Je l’ai corrigé dans 4 notes.',

  // speakers named
  thisWeek: 'Cette semaine',
  weekly: 'Réunion hebdomadaire',
  sub4: '3 locuteurs · 28 min',
  w1: 'La nouvelle version est-elle prête ?',
  w2: 'Oui, nous pouvons la tester aujourd’hui.',
  w3: 'Qui a du temps pour ça ?',
  w4: 'Moi, juste après le déjeuner.',
  sp: 'Locuteur {{n}}',
  n1: 'Camille',
  n2: 'Hugo',
  n3: 'Sarah',
  ask4: 'Les locuteurs de la réunion hebdomadaire sont Camille, Hugo et Sarah. Ajoute leurs noms.',
  done4: 'C’est fait. La transcription affiche maintenant leurs noms.',

  // a transcript translated; the translations are in the language that trLang names
  original: 'Original',
  trLang: 'Espagnol',
  tr1: 'Hoy vemos cómo las plantas fabrican su alimento.',
  tr2: 'Esto se llama fotosíntesis.',
  tr3: 'Ocurre en las hojas y necesita luz.',
  ask5: 'Traduis mon cours sur la photosynthèse en espagnol.',
  done5: 'C’est fait. La traduction est dans votre note, à côté de l’original.',
};
