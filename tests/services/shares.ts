/*
 * Keeps links to notes and folders in memory, answers the calls that manage them, and draws the
 * pages they lead to. Creating or changing a note's link ends in `publish`, which drops files that
 * no longer belong to it and hands out addresses for those still to be uploaded. The uploads go
 * straight to the object store, and a page shows only what has arrived there. What files a note
 * has is worked out anew from its components each time, so `filesOf` and its keys tie uploading,
 * cleaning up and drawing together.
 */
import { randomUUID } from 'node:crypto';
import type { FolderShareStructure } from '#shared/notes/folder.ts';
import { tryParseStoredRichText } from '#shared/rich-text/stored.ts';
import { lettersOf } from '#shared/rich-text/value.ts';
import {
  SHARE_COMPONENT_KEYS,
  type ShareComponentSelection,
  type SharedSlides,
  type SharePayloadComponents,
  type ShareVisibility,
} from '#shared/sharing/share-records.ts';
import { parseTranscriptEntries } from '#shared/transcript/stored.ts';
import type { CloudAccounts, CloudUser } from './accounts.ts';
import type { ObjectStore } from './object-store.ts';
import type { ServiceServer } from './server.ts';

/**
 * One for each note of a user. The token names both the page and the folder of its files, so it
 * must not change while the link lives.
 */
interface SharedNote {
  readonly userId: string;
  readonly noteId: string;
  readonly token: string;
  readonly createdAt: string;
  noteTitle: string;
  visibility: ShareVisibility;
  /**
   * Only kept and reported back: the page and the files follow `components`.
   */
  selectedComponents: ShareComponentSelection;
  components: SharePayloadComponents;
  /**
   * Stored as the client sent it and never worked out here.
   */
  contentHash?: string;
  /**
   * Set when the note was shared as part of a folder; it then leaves the user's own list and goes
   * when the folder's link goes.
   */
  folderToken?: string;
}

/**
 * `structure` carries the tokens of the notes' own links, from which the folder's page makes its
 * list.
 */
interface SharedFolder {
  readonly userId: string;
  readonly folderId: string;
  readonly token: string;
  readonly createdAt: string;
  folderName: string;
  visibility: ShareVisibility;
  structure: FolderShareStructure['structure'];
  contentHash?: string;
  updatedAt?: string;
}

/** What its links show lies in `cloud.objects`, below "shares/": there an upload can be refused, cut or lost. */
export interface CloudShares {
  readonly notes: readonly SharedNote[];
  readonly folders: readonly SharedFolder[];
  /** What somebody without an account reads at a link; null for a link that is dead or private. */
  read(url: string): Promise<string | null>;
}

/** Links to notes and folders, one for each, and the pages that they lead to. */
export function addShareRoutes(
  server: ServiceServer,
  accounts: CloudAccounts,
  objects: ObjectStore,
): CloudShares {
  const notes: SharedNote[] = [];
  const folders: SharedFolder[] = [];
  // Notes and folders share one form of address, so the page route has to look in both lists.
  const pageOf = ({ token }: { token: string }) => `${server.url}/share/${token}`;

  type Input = Partial<SharedNote & SharedFolder & { folderShareToken: string }>;
  type Parameters = Readonly<Record<string, string | undefined>>;
  // Wraps a handler that only deals with plain objects: it gets the user and the parsed body, and
  // null from it becomes a 404.
  const route = (
    method: string,
    path: string,
    answer: (user: CloudUser, input: Input, parameters: Parameters) => object | null,
  ) =>
    server.on(
      method,
      `/api/share/${path}`,
      accounts.asUser(async (user, request, parameters) => {
        // Read as text first, since requests without a body are allowed and parsing an empty text
        // would throw.
        const body = await request.text();
        const found = answer(user, body ? JSON.parse(body) : {}, parameters);
        return found ? Response.json(found) : Response.json({ error: 'Share not found' }, { status: 404 });
      }),
    );
  // Somebody else's token is treated like one that doesn't exist.
  const own = <Share extends { userId: string }>(shares: readonly Share[], { id }: CloudUser) =>
    shares.filter(({ userId }) => userId === id);

  // The share has to be in `notes`: for one that isn't, `indexOf` gives -1 and `splice` would take
  // out the last.
  function remove(share: SharedNote): void {
    notes.splice(notes.indexOf(share), 1);
    for (const key of objects.keys()) if (key.startsWith(folderOf(share))) objects.lose(key);
  }

  function publish(share: SharedNote): object {
    const files = filesOf(share);
    // What isn't shared any more isn't kept either.
    for (const key of objects.keys())
      if (key.startsWith(folderOf(share)) && !files.some((file) => file.key === key)) objects.lose(key);
    // Null stands for a file that needs no upload, being in the store already or missing at the
    // client. The nulls stay in the list to keep the places: with the main pdf stored and the
    // first of two extra ones new, `slidesUpload` is left out and `extraSlidesUploads` is a ticket
    // and a null.
    const ticketOf = (kind: SharedFile['kind']) =>
      files
        .filter((file) => file.kind === kind)
        .map(({ key, type, id, isMissing }) => {
          if (isMissing || objects.keys().includes(key)) return null;
          // The address is signed for this content type, so the upload must send the same header
          // or the store answers 403. That is why the headers go along.
          const { url, method, headers } = objects.address('PUT', key, { 'content-type': type });
          return { url, method, headers, ...(id && { id }) };
        });
    const [slidesUpload, ...extraSlidesUploads] = ticketOf('slides');
    const [audioUpload] = ticketOf('audio');
    // Images carry their id, so for them the nulls can be dropped without losing which is which.
    return {
      shareToken: share.token,
      shareUrl: pageOf(share),
      visibility: share.visibility,
      ...(slidesUpload && { slidesUpload }),
      extraSlidesUploads,
      ...(audioUpload && { audioUpload }),
      imageUploads: ticketOf('image').filter(Boolean),
    };
  }

  route('POST', 'create', (user, input) => {
    const { noteId = '', noteTitle, components = {}, visibility, contentHash, folderShareToken } = input;
    const folder = folders.find(({ token }) => token === folderShareToken);
    const known = own(notes, user).find((share) => share.noteId === noteId);
    const fresh = { userId: user.id, noteId, token: randomUUID(), createdAt: new Date().toISOString() };
    // A known share is changed in place and keeps its token and date, so links that were passed on
    // still work. The folder's visibility wins over the one asked for: a note put into a private
    // folder becomes private even if 'unlisted' was sent.
    const share = Object.assign(known ?? fresh, {
      noteTitle: noteTitle ?? '',
      components,
      contentHash,
      visibility: folder?.visibility ?? visibility ?? 'unlisted',
      selectedComponents: partsOf(components),
      ...(folder && { folderToken: folder.token }),
    }) as SharedNote;
    if (!known) notes.push(share);
    return publish(share);
  });
  route('GET', 'my-shares', (user) => ({
    shares: own(notes, user)
      .filter(({ folderToken }) => !folderToken)
      .map(infoOf),
    folders: own(folders, user).map(folderInfoOf),
  }));
  // A note without a link is a normal answer here, with `exists: false`, and not a 404.
  route('GET', 'by-note/:id', (user, _input, { id }) => {
    const share = own(notes, user).find(({ noteId }) => noteId === id);
    return { exists: !!share, share: share ? infoOf(share) : null };
  });
  route('DELETE', 'by-note/:id', (user, _input, { id }) => {
    const share = own(notes, user).find(({ noteId }) => noteId === id);
    if (share) remove(share);
    return share ? { success: true } : null;
  });
  route('PUT', ':token', (user, { visibility, selectedComponents, ...content }, { token }) => {
    const share = own(notes, user).find((one) => one.token === token);
    if (!share) return null;
    // What isn't sent stays as it was. Components are replaced as a whole, and `publish` then
    // loses the files of those left out.
    Object.assign(share, content, visibility && { visibility }, selectedComponents && { selectedComponents });
    return { ...publish(share), updatedAt: new Date().toISOString() };
  });

  // Has to come before the notes of the folder are shared, for they send this token as
  // `folderShareToken`.
  route('POST', 'folder/create', (user, { folderId = '', folderName, visibility, structure }) => {
    const known = own(folders, user).find((share) => share.folderId === folderId);
    const fresh = { userId: user.id, folderId, token: randomUUID(), createdAt: new Date().toISOString() };
    const share = Object.assign(known ?? fresh, { folderName, visibility, structure }) as SharedFolder;
    if (!known) folders.push(share);
    return { folderToken: share.token };
  });
  route('GET', 'folder/by-folder/:id', (user, _input, { id }) => {
    const share = own(folders, user).find(({ folderId }) => folderId === id);
    return { exists: !!share, share: share ? folderInfoOf(share) : null };
  });
  route('PUT', 'folder/:token', (user, { structure, contentHash }, { token }) => {
    const share = own(folders, user).find((one) => one.token === token);
    if (!share) return null;
    // Name and visibility stay; only creating the folder's link again changes those.
    Object.assign(share, { structure, contentHash, updatedAt: new Date().toISOString() });
    return { folderUrl: pageOf(share) };
  });
  route('DELETE', 'folder/:token', (user, _input, { token }) => {
    const share = own(folders, user).find((one) => one.token === token);
    if (!share) return null;
    folders.splice(folders.indexOf(share), 1);
    // `filter` makes a list of its own, so `remove` can take notes out of `notes` during the loop
    // without one being skipped.
    for (const note of notes.filter(({ folderToken }) => folderToken === token)) remove(note);
    return { success: true };
  });

  // Stands below the routes that use it, which works because they call it only when a request
  // comes in.
  const infoOf = (share: SharedNote) => {
    const { token, visibility, selectedComponents, noteTitle, contentHash, createdAt } = share;
    return {
      ...{ token, visibility, selectedComponents, noteTitle, contentHash, createdAt },
      shareUrl: pageOf(share),
    };
  };
  const folderInfoOf = (share: SharedFolder) => {
    // Null instead of undefined, which JSON would leave out.
    const {
      token,
      folderId,
      folderName,
      visibility,
      contentHash = null,
      createdAt,
      updatedAt = null,
    } = share;
    // Nodes with 2 and 3 notes give 5, whether or not the notes have links.
    const noteCount = share.structure.nodes.reduce((count, node) => count + node.notes.length, 0);
    return {
      ...{ token, folderId, folderName, visibility, contentHash, createdAt, updatedAt, noteCount },
      shareUrl: pageOf(share),
    };
  };

  server.on('GET', '/share/:token', (_request, { token }) => {
    // A private share looks just like an unknown token: both give the 404 page.
    const isThis = (share: SharedNote | SharedFolder) =>
      share.token === token && share.visibility !== 'private';
    const [note, folder] = [notes.find(isThis), folders.find(isThis)];
    const body = note ? drawNote(note) : folder && drawFolder(folder);
    const page = `<!doctype html><meta charset="utf-8">${body ?? '<p>Nothing is shared here.</p>'}`;
    const headers = { 'content-type': 'text/html; charset=utf-8' };
    return new Response(page, { status: body ? 200 : 404, headers });
  });

  function drawNote(share: SharedNote): string {
    const { transcript, speakerNames, summary, meeting_notes, memo, slideMemos, slideComments } =
      share.components;
    // One line for each segment. Its own speaker goes before that of the entry, and without a
    // known name the text stands alone.
    const lines = parseTranscriptEntries(transcript).flatMap(({ segments = [], speaker }) =>
      segments.map((segment) => {
        const name = speakerNames?.[segment.speaker ?? speaker ?? ''];
        return `${name ? `${name}: ` : ''}${segment.text}`;
      }),
    );
    const texts = [summary, meeting_notes, memo, ...(slideMemos ?? []).map(({ content }) => content)];
    const paragraphs = [
      ...texts.flatMap(blocksOf),
      ...(slideComments ?? []).map(({ text }) => text),
      ...lines,
    ];
    // A file whose upload was refused or cut has no key in the store, so the page leaves it out.
    const files = filesOf(share)
      .filter(({ key }) => objects.keys().includes(key))
      .map(({ key, kind, name }) => {
        // Signed anew at each drawing and good for a limited time, so a page that was kept has
        // links that run out.
        const { url } = objects.address('GET', key);
        if (kind === 'image') return `<img src="${toHtml(url)}" alt="">`;
        return `<p><a href="${toHtml(url)}">${toHtml(name)}</a></p>`;
      });
    const title = `<h1>${toHtml(share.noteTitle)}</h1>`;
    return title + paragraphs.map((text) => `<p>${toHtml(text)}</p>`).join('') + files.join('');
  }

  function drawFolder({ folderName, structure }: SharedFolder): string {
    const links = structure.nodes.flatMap((node) =>
      node.notes.map(({ title, noteToken }) => {
        // A note without a token of its own is listed by name, without a link.
        const name = toHtml(title ?? '');
        return `<li>${noteToken ? `<a href="${pageOf({ token: noteToken })}">${name}</a>` : name}</li>`;
      }),
    );
    return `<h1>${toHtml(folderName)}</h1><ul>${links.join('')}</ul>`;
  }

  return {
    notes,
    folders,
    async read(url) {
      // Goes over the network without an account, like a visitor, so it sees the same status and
      // page.
      const reply = await fetch(url);
      const page = await reply.text();
      return reply.ok ? page : null;
    },
  };
}

interface SharedFile {
  readonly kind: 'slides' | 'audio' | 'image';
  readonly key: string;
  readonly name: string;
  readonly type: string;
  readonly id?: string;
  /** Nobody has it: only its name is shown. */
  readonly isMissing?: boolean;
}

/**
 * Cleaning up finds a share's files by this beginning, so each key of `filesOf` must start with
 * it.
 */
const folderOf = ({ token }: SharedNote) => `shares/${token}/`;

function filesOf(share: SharedNote): SharedFile[] {
  const { slides, extraSlides = [], audio, images = [] } = share.components;
  // Gives keys such as `shares/TOKEN/slides 0 intro.pdf 1200`. A pdf with another place, name or
  // size gets another key, so `publish` loses the old file and asks for an upload.
  const keyOf = (...parts: unknown[]) => folderOf(share) + parts.join(' ');
  const pdfs = [slides, ...extraSlides].filter((pdf) => pdf !== undefined) as SharedSlides[];
  return [
    ...pdfs.map((pdf, index) => ({
      kind: 'slides' as const,
      key: keyOf('slides', index, pdf.fileName, 'sizeBytes' in pdf ? pdf.sizeBytes : 'missing'),
      name: pdf.fileName,
      type: 'application/pdf',
      isMissing: 'fileMissing' in pdf,
    })),
    ...(audio
      ? [
          {
            kind: 'audio' as const,
            key: keyOf('audio', audio.fileName, audio.sizeBytes),
            name: audio.fileName,
            type: 'audio/mpeg',
          },
        ]
      : []),
    ...images.map(({ id, mimeType }) => ({
      kind: 'image' as const,
      key: keyOf('image', id),
      name: id,
      type: mimeType,
      id,
    })),
  ];
}

/** A new link shows what it was sent. */
function partsOf(components: SharePayloadComponents): ShareComponentSelection {
  const { slideMemos, slideComments } = components;
  // `slideAnnotations` has no component of its own; memos or comments on slides turn it on.
  const has = { ...components, slideAnnotations: slideMemos ?? slideComments };
  // Only undefined counts as absent: an empty summary is still marked as shared.
  const parts = SHARE_COMPONENT_KEYS.map((key) => [key, has[key] !== undefined]);
  return Object.fromEntries(parts) as ShareComponentSelection;
}

function blocksOf(text: string | undefined): string[] {
  // Stored rich text gives one paragraph for each block; a text that can't be parsed as such is
  // kept whole, and no text gives none.
  return text ? (tryParseStoredRichText(text)?.map(lettersOf) ?? [text]) : [];
}

/**
 * Replaced in one pass, so the `&` of a new `&#60;` isn't escaped again. Single quotes stay, so
 * attributes have to be written with double ones.
 */
const toHtml = (text: string) => text.replace(/[&<>"]/g, (letter) => `&#${letter.charCodeAt(0)};`);
