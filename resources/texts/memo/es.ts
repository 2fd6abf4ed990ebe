/*
 * Supplies the Spanish wording for the note editor's toolbar, failed saves and slide memos, keyed
 * by the type of the English table.
 */
import type { Translation } from '../text-table.ts';
import type { enMemo } from './en.ts';

/**
 * Only the words around {{page}} are translated; the token itself is filled with the slide's
 * number, so slide 3 gives Memo de la diapositiva 3. code names the inline style and codeBlock the
 * block kind, which is why they read Código and Bloque de código.
 */
export const esMemo: Translation<typeof enMemo> = {
  editorToolbar: {
    name: 'Formato',
    turnInto: 'Convertir en',
    bold: 'Negrita',
    italic: 'Cursiva',
    underline: 'Subrayado',
    strikethrough: 'Tachado',
    code: 'Código',
    highlight: 'Resaltar',
    wavyUnderline: 'Subrayado ondulado',
    link: 'Enlace',
    outdent: 'Reducir sangría',
    indent: 'Aumentar sangría',

    // kinds of blocks that text can be turned into
    paragraph: 'Texto',
    heading1: 'Título 1',
    heading2: 'Título 2',
    heading3: 'Título 3',
    heading4: 'Título 4',
    bulletedList: 'Lista con viñetas',
    numberedList: 'Lista numerada',
    todoList: 'Lista de tareas',
    codeBlock: 'Bloque de código',
    blockquote: 'Cita',
  },
  saveFailed: 'No se pudieron guardar tus cambios.',
  saveFailedDiskFull:
    'No se pudieron guardar tus cambios porque el disco está lleno. Libera espacio y vuelve a intentarlo.',
  slideMemoUnavailable: 'Añade un PDF para escribir un memo por diapositiva.',
  slideMemoHeader: 'Memo de la diapositiva {{page}}',
  slideMemoPlaceholder: 'Escribe un memo para esta diapositiva...',
  autoSaveActive: 'Autoguardado activado',
};
