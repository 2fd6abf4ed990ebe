/*
 * Supplies the French wording for the note editor's toolbar, failed saves and slide memos, keyed
 * by the type of the English table.
 */
import type { Translation } from '../text-table.ts';
import type { enMemo } from './en.ts';

/**
 * Keep {{page}} unchanged when rewording: slide 3 gives Mémo de la diapositive 3, and a renamed
 * token would no longer match the value passed for it. The save messages use the typographic ’,
 * which needs no escaping inside single quotes. Sentences address the user as vous.
 */
export const frMemo: Translation<typeof enMemo> = {
  editorToolbar: {
    name: 'Mise en forme',
    turnInto: 'Transformer en',
    bold: 'Gras',
    italic: 'Italique',
    underline: 'Souligné',
    strikethrough: 'Barré',
    code: 'Code',
    highlight: 'Surligner',
    wavyUnderline: 'Souligné ondulé',
    link: 'Lien',
    outdent: 'Diminuer le retrait',
    indent: 'Augmenter le retrait',

    // kinds of blocks that text can be turned into
    paragraph: 'Texte',
    heading1: 'Titre 1',
    heading2: 'Titre 2',
    heading3: 'Titre 3',
    heading4: 'Titre 4',
    bulletedList: 'Liste à puces',
    numberedList: 'Liste numérotée',
    todoList: 'Liste de tâches',
    codeBlock: 'Bloc de code',
    blockquote: 'Citation',
  },
  saveFailed: 'Impossible d’enregistrer vos modifications.',
  saveFailedDiskFull:
    'Impossible d’enregistrer vos modifications, car le disque est plein. Libérez de l’espace, puis réessayez.',
  slideMemoUnavailable: 'Ajoutez un PDF pour écrire un mémo par diapositive.',
  slideMemoHeader: 'Mémo de la diapositive {{page}}',
  slideMemoPlaceholder: 'Écrire un mémo pour cette diapositive...',
  autoSaveActive: 'Enregistrement automatique activé',
};
