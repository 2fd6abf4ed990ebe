/*
 * Supplies the Italian wording for the note editor's toolbar, failed saves and slide memos, keyed
 * by the type of the English table.
 */
import type { Translation } from '../text-table.ts';
import type { enMemo } from './en.ts';

/**
 * The name inside {{page}} is a key, not a word to translate; for slide 3 the header becomes Memo
 * della slide 3. saveFailed states only that saving failed, while saveFailedDiskFull adds the
 * cause and the remedy, so it fits no other kind of failure.
 */
export const itMemo: Translation<typeof enMemo> = {
  editorToolbar: {
    name: 'Formattazione',
    turnInto: 'Trasforma in',
    bold: 'Grassetto',
    italic: 'Corsivo',
    underline: 'Sottolineato',
    strikethrough: 'Barrato',
    code: 'Codice',
    highlight: 'Evidenzia',
    wavyUnderline: 'Sottolineatura ondulata',
    link: 'Link',
    outdent: 'Riduci rientro',
    indent: 'Aumenta rientro',

    // kinds of blocks that text can be turned into
    paragraph: 'Testo',
    heading1: 'Titolo 1',
    heading2: 'Titolo 2',
    heading3: 'Titolo 3',
    heading4: 'Titolo 4',
    bulletedList: 'Elenco puntato',
    numberedList: 'Elenco numerato',
    todoList: 'Elenco di attività',
    codeBlock: 'Blocco di codice',
    blockquote: 'Citazione',
  },
  saveFailed: 'Impossibile salvare le modifiche.',
  saveFailedDiskFull: 'Impossibile salvare le modifiche perché il disco è pieno. Libera spazio, poi riprova.',
  slideMemoUnavailable: 'Aggiungi un PDF per scrivere un memo per ogni slide.',
  slideMemoHeader: 'Memo della slide {{page}}',
  slideMemoPlaceholder: 'Scrivi un memo per questa slide...',
  autoSaveActive: 'Salvataggio automatico attivo',
};
