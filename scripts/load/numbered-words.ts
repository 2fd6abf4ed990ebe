import { globSync, readFileSync } from 'node:fs';
import path from 'node:path';
import type { Program } from '../../tests/program.ts';

const WORD = /\d+x\d+z|Sentence \d+ of \d+/g;

/** All that one computer has, by where its user finds it. */
interface Found {
  /** Of the notes that are shown, by component. */
  readonly texts: Readonly<Record<string, string>>;
  readonly unsynced: string;
  readonly trash: string;
  readonly history: string;
}

async function lookThrough({ page, userData }: Program): Promise<Found> {
  const shown = await page.evaluate(async () => {
    const { lectureNotes, noteComponents, desktopSync } = window.api;
    const texts: Record<string, string> = {};
    for (const { id } of await lectureNotes.getAll())
      for (const one of await noteComponents.getByNoteId(id))
        texts[`${one.component_type} ${one.id} of ${id}`] = one.content_text ?? '';
    let unsynced = '';
    let { items, nextCursor } = await desktopSync.listUnappliedWrites();
    for (;;) {
      unsynced += items.map(({ operationJson }) => operationJson).join('\n');
      if (!nextCursor) return { texts, unsynced };
      ({ items, nextCursor } = await desktopSync.listUnappliedWrites(nextCursor));
    }
  });
  const read = (name: string) =>
    globSync(path.join(userData, 'data/storage/**', name, '**/*.json*'))
      .map((file) => readFileSync(file, 'utf8'))
      .join('\n');
  return { ...shown, trash: read('note-trash'), history: read('note-history') };
}

export interface Origin {
  readonly by: number;
  readonly kind: string;
  readonly noteId: string;
  readonly at: string;
}

export interface Findings {
  /** Words that are nowhere. */
  readonly lost: readonly string[];
  /** Texts that two computers have in different versions. */
  readonly unlike: readonly string[];
  /** Texts that say something twice. */
  readonly twice: readonly string[];
  /** Words that nobody sees any more, though nobody took them away: only a history has them. */
  readonly inHistory: readonly string[];
}

/** Knows of every word that somebody wrote or said, until it is where nobody shows it any more. */
export class NumberedWords {
  readonly #written = new Map<string, Origin>();
  readonly #erased = new Set<string>();
  /** How many sentences each recogniser has numbered. */
  readonly #said = new Map<string, number>();

  get count(): number {
    return this.#written.size;
  }

  add(word: string, origin: Origin): void {
    this.#written.set(word, origin);
  }

  /** On purpose. */
  erase(word: string): void {
    this.#erased.add(word);
  }

  /** Answers from where it was, and doesn't look for it any more. */
  giveUp(word: string): Origin | undefined {
    const origin = this.#written.get(word);
    this.#written.delete(word);
    return origin;
  }

  /** Whoever has said a fifth sentence has said four before it. */
  #hear(sentence: string): void {
    const [, number, speaker = ''] = /^Sentence (\d+) of (\d+)/.exec(sentence) ?? [];
    const known = this.#said.get(speaker) ?? 0;
    for (let one = known + 1; one <= Number(number); one++) {
      this.add(`Sentence ${one} of ${speaker}`, { by: 0, kind: 'said', noteId: '', at: '' });
      this.#said.set(speaker, one);
    }
  }

  async lookFor(programs: readonly Program[]): Promise<Findings> {
    const found = await Promise.all(programs.map(lookThrough));
    const texts = found.flatMap((one) => Object.entries(one.texts));
    const shown = new Set(texts.flatMap(([, text]) => wordsOf(text)));
    const kept = new Set(found.flatMap(({ unsynced, trash }) => wordsOf(unsynced + trash)));
    const former = new Set(found.flatMap(({ history }) => wordsOf(history)));
    for (const word of shown) {
      this.#hear(word);
      // It has come back out of the trash.
      if (!this.#written.has(word)) this.add(word, { by: 0, kind: 'restored', noteId: '', at: '' });
    }
    // Where two people type at one place, the one's word may stand in the middle of the other's.
    const torn = texts.map(([, text]) => text.replaceAll(WORD, '').replaceAll(/\s/g, '')).join('\n');

    const hidden = [...this.#written.keys()].filter(
      (word) => !shown.has(word) && !this.#erased.has(word) && !torn.includes(word),
    );
    // Trash is emptied some day.
    for (const word of hidden) if (kept.has(word)) this.#written.delete(word);
    const gone = hidden.filter((word) => !kept.has(word));
    const versions = Map.groupBy(texts, ([name]) => name);
    const isTwice = (words: string[]) => new Set(words).size < words.length;
    return {
      lost: gone.filter((word) => !former.has(word)),
      inHistory: gone.filter((word) => former.has(word)),
      unlike: [...versions].flatMap(([name, all]) =>
        new Set(all.map(([, text]) => text)).size > 1 ? name : [],
      ),
      twice: [...new Set(texts.flatMap(([name, text]) => (isTwice(wordsOf(text)) ? name : [])))],
    };
  }
}

function wordsOf(text: string): string[] {
  return text.match(WORD) ?? [];
}
