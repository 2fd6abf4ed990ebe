import { EDITOR_MEDIA_PROTOCOL } from '#shared/media-address.ts';
import { createEditorMediaReference } from '#shared/notes/editor-media.ts';

/** Texts name files of this device by their path, and rows by their id: both are others after a move. */

const LINK = new RegExp(`${EDITOR_MEDIA_PROTOCOL}://local/?\\?[^\\s"<>\\\\]*`, 'g');
const UUID = /[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}/g;

export interface MediaLink {
  readonly link: string;
  readonly path: string;
}

export function findMediaLinks(text: unknown): MediaLink[] {
  if (typeof text !== 'string' || !text.includes(EDITOR_MEDIA_PROTOCOL)) return [];
  return (text.match(LINK) ?? []).flatMap((found) => {
    const link = withoutBracket(found);
    const path = URL.parse(link)?.searchParams.get('path');
    return path ? [{ link, path }] : [];
  });
}

/** In markdown the bracket around an address isn't part of it, while names of files may hold brackets of their own. */
function withoutBracket(link: string): string {
  let depth = 0;
  for (const [index, letter] of [...link].entries()) {
    if (letter === '(') depth++;
    if (letter === ')' && depth-- === 0) return link.slice(0, index);
  }
  return link;
}

export interface NewPlaces {
  /** By the ids of all rows that move. Others keep their ids: a chat may cite a note that stays. */
  readonly ids: ReadonlyMap<string, string>;
  /** By path. A picture gets a reference of its own, which every device can follow. */
  readonly files: ReadonlyMap<string, { path: string } | { pictureId: string }>;
}

export function rewriteText(text: string, { ids, files }: NewPlaces): string {
  let rewritten = text;
  for (const { link, path } of findMediaLinks(text)) {
    const place = files.get(path);
    if (!place) continue;
    const address =
      'pictureId' in place
        ? createEditorMediaReference(place.pictureId)
        : link.replace(/([?&]path=)[^&#]*/, (_, name) => name + encodeURIComponent(place.path));
    rewritten = rewritten.replaceAll(link, address);
  }
  // Blocks with such a link name the path once more.
  if (rewritten !== text) {
    for (const [path, place] of files) {
      const quoted = JSON.stringify(path);
      rewritten =
        'pictureId' in place
          ? rewritten.replaceAll(`"localPath":${quoted},`, '').replaceAll(`,"localPath":${quoted}`, '')
          : rewritten.replaceAll(quoted, JSON.stringify(place.path));
    }
  }
  return rewritten.replace(UUID, (id) => ids.get(id) ?? id);
}
