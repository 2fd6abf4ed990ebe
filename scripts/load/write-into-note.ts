import type { Page } from 'playwright-core';

export const WRITTEN_KINDS = ['meeting_notes', 'slide_memo', 'slide_comment', 'summary'] as const;

interface Writing {
  readonly noteId: string;
  readonly kind: (typeof WRITTEN_KINDS)[number];
  readonly word: string;
  /** Takes a word away instead. */
  readonly erases: boolean;
  /** Any number: which of the lines. */
  readonly place: number;
  readonly isNewLine: boolean;
  readonly slideIndex: number;
  /** Between reading the text and saving it. */
  readonly waitMs: number;
}

/**
 * Writes as a window does, without its editor: what it saves was made from what it had read a while before. Null when the text's
 * place is gone; else the word that was taken away, if there was one.
 */
export function writeIntoNote(page: Page, writing: Writing): Promise<{ gone?: string | undefined } | null> {
  return page.evaluate(writeHere, writing);
}

/** Runs in the page. */
async function writeHere({ noteId, kind, word, erases, ...how }: Writing) {
  const { meetingNotes, noteComponents } = window.api;
  const find = async (type: typeof kind | 'slides') => (await noteComponents.getByType(noteId, type))[0];
  const slides = await find('slides');
  const metadata = { slidesComponentId: slides?.id, slideIndex: how.slideIndex, x: 0.5, y: 0.5 };
  const isOnPage = (row: { metadata: string | null }) =>
    !kind.startsWith('slide_') || JSON.parse(row.metadata ?? '{}').slideIndex === how.slideIndex;
  if (kind.startsWith('slide_') && !slides) return null;

  let gone: string | undefined;
  const change = (lines: string[]): string[] => {
    const at = how.place % Math.max(1, lines.length);
    if (erases) {
      gone = lines[at]?.match(/\d+x\d+z/)?.[0];
      return gone ? lines.with(at, (lines[at] as string).replace(gone, '')) : lines;
    }
    if (how.isNewLine || lines.length === 0) return lines.toSpliced(at, 0, word);
    return lines.with(at, `${lines[at]} ${word}`.trim());
  };
  type Block = { type: string; id?: string; children: { text?: string }[] };
  const changeBlocks = (blocks: Block[]): Block[] => {
    const textOf = ({ children }: Block) => children.map(({ text = '' }) => text).join('');
    const before = blocks.map(textOf);
    const after = change(before);
    const added = after.length > before.length ? after.indexOf(word) : -1;
    return after.map((text, index) => {
      const block = index === added ? undefined : blocks[added >= 0 && index > added ? index - 1 : index];
      return { ...(block ?? { type: 'p', id: crypto.randomUUID().slice(0, 10) }), children: [{ text }] };
    });
  };
  const wait = () => new Promise((resolve) => setTimeout(resolve, how.waitMs));

  if (kind === 'meeting_notes') {
    let base = await meetingNotes.getContent(noteId);
    // A window that shows it would know the blocks' ids.
    if (base.some(({ id }) => !id)) {
      await meetingNotes.userEdit({ noteId, content: base, base });
      base = await meetingNotes.getContent(noteId);
    }
    const content = changeBlocks(base as Block[]) as typeof base;
    await wait();
    await meetingNotes.userEdit({ noteId, content, base });
    return { gone };
  }
  const row = (await noteComponents.getByType(noteId, kind)).find(isOnPage);
  const text = row?.content_text ?? '';
  const changed =
    kind === 'slide_comment'
      ? change(text ? text.split('\n') : []).join('\n')
      : JSON.stringify(changeBlocks(text ? JSON.parse(text) : []));
  await wait();
  if (row) return (await noteComponents.saveText(row.id, changed, text)) && { gone };
  const title = kind === 'summary' ? 'Summary' : `Slide ${how.slideIndex}`;
  const component = { note_id: noteId, component_type: kind, title, content_text: changed };
  const created = await noteComponents.create({
    ...component,
    ...(kind !== 'summary' && { metadata: JSON.stringify(metadata) }),
  });
  return created && { gone };
}
