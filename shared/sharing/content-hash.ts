import type { SharePayloadComponents } from './share-records.ts';

/**
 * Tells whether a link still shows what its note says. Links of other versions are compared as well, so what is hashed,
 * and in which order, never changes.
 */
export function computeShareContentHash(components: SharePayloadComponents): string {
  const { transcript, summary, slides, meeting_notes, memo, audio } = components;
  const { speakerNames, extraSlides, slideMemos, slideComments, images } = components;
  const names = Object.entries(speakerNames ?? {}).sort(([one], [other]) => (one < other ? -1 : 1));
  return hashOf({
    transcript: transcript ?? null,
    summary: summary ?? null,
    slides: slides ?? null,
    meeting_notes: meeting_notes ?? null,
    memo: memo ?? null,
    // How long it is may be known later than how large.
    audio: audio ? { fileName: audio.fileName, sizeBytes: audio.sizeBytes } : null,
    ...(names.length > 0 && { speakerNames: Object.fromEntries(names) }),
    ...(extraSlides?.length && { extraSlides }),
    ...(slideMemos?.length && {
      slideMemos: slideMemos.map(({ slideIndex, content, pdfIndex }) => ({ slideIndex, content, pdfIndex })),
    }),
    ...(slideComments?.length && {
      slideComments: slideComments.map(({ slideIndex, text, pdfIndex }) => ({ slideIndex, text, pdfIndex })),
    }),
    ...(images?.length && { images: images.map(({ id }) => id) }),
  });
}

export interface SharedFolderNode {
  folderId: string;
  name: string;
  parentFolderId: string | null;
  notes: readonly { noteId: string }[];
}

/** The same for a folder, whatever the order of what is in it. */
export function computeFolderShareContentHash({
  structure: { rootFolderId, nodes },
  noteHashes,
}: {
  structure: { rootFolderId: string; nodes: readonly SharedFolderNode[] };
  noteHashes: readonly { noteId: string; hash: string }[];
}): string {
  return hashOf({
    rootFolderId,
    nodes: nodes
      .map(({ folderId, name, parentFolderId, notes }) => ({
        folderId,
        name,
        parentFolderId,
        noteIds: notes.map(({ noteId }) => noteId).sort(),
      }))
      .sort((one, other) => (one.folderId < other.folderId ? -1 : 1)),
    noteHashes: noteHashes
      .map(({ noteId, hash }) => [noteId, hash] as const)
      .sort(([one], [other]) => (one < other ? -1 : 1)),
  });
}

const hashOf = (content: object) => cyrb53(JSON.stringify(content)).toString(16);

/** The published hash of this name: 53 bits, quick, and good for nothing secret. */
export function cyrb53(text: string, seed = 0): number {
  let h1 = 0xdeadbeef ^ seed;
  let h2 = 0x41c6ce57 ^ seed;
  for (let index = 0; index < text.length; index++) {
    const unit = text.charCodeAt(index);
    h1 = Math.imul(h1 ^ unit, 0x9e3779b1);
    h2 = Math.imul(h2 ^ unit, 0x5f356495);
  }
  h1 = Math.imul(h1 ^ (h1 >>> 16), 0x85ebca6b) ^ Math.imul(h2 ^ (h2 >>> 13), 0xc2b2ae35);
  h2 = Math.imul(h2 ^ (h2 >>> 16), 0x85ebca6b) ^ Math.imul(h1 ^ (h1 >>> 13), 0xc2b2ae35);
  return 4294967296 * (h2 & 2097151) + (h1 >>> 0);
}
