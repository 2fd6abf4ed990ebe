/*
 * Supplies the German wording for the note editor's toolbar, failed saves and slide memos, keyed
 * by the type of the English table.
 */
import type { Translation } from '../text-table.ts';
import type { enMemo } from './en.ts';

/**
 * The token {{page}} must stay exactly as written, since it is replaced by the slide's number: for
 * slide 3 the header reads Notiz zu Folie 3. A full disk has its own message because the user has
 * to free space before another try can work.
 */
export const deMemo: Translation<typeof enMemo> = {
  editorToolbar: {
    name: 'Formatierung',
    turnInto: 'Umwandeln in',
    bold: 'Fett',
    italic: 'Kursiv',
    underline: 'Unterstrichen',
    strikethrough: 'Durchgestrichen',
    code: 'Code',
    highlight: 'Hervorheben',
    wavyUnderline: 'Wellig unterstrichen',
    link: 'Link',
    outdent: 'Ausrücken',
    indent: 'Einrücken',

    // kinds of blocks that text can be turned into
    paragraph: 'Text',
    heading1: 'Überschrift 1',
    heading2: 'Überschrift 2',
    heading3: 'Überschrift 3',
    heading4: 'Überschrift 4',
    bulletedList: 'Aufzählung',
    numberedList: 'Nummerierte Liste',
    todoList: 'Aufgabenliste',
    codeBlock: 'Codeblock',
    blockquote: 'Zitat',
  },
  saveFailed: 'Deine Änderungen konnten nicht gespeichert werden.',
  saveFailedDiskFull:
    'Deine Änderungen konnten nicht gespeichert werden, weil die Festplatte voll ist. Schaffe etwas Platz und versuche es dann erneut.',
  slideMemoUnavailable: 'Füge ein PDF hinzu, um zu jeder Folie eine Notiz zu schreiben.',
  slideMemoHeader: 'Notiz zu Folie {{page}}',
  slideMemoPlaceholder: 'Notiz zu dieser Folie schreiben...',
  autoSaveActive: 'Autospeichern an',
};
