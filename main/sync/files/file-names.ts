import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import path from 'node:path';
import { getMimeTypeFromExtension } from '#main/notes/components/component-files.ts';
import { extensionOf } from '#main/notes/files/stored-files.ts';
import { HOME_AUDIO_EXTENSIONS } from '#shared/recording/audio-import.ts';
import type { FileReference, SyncedFileKind } from './references.ts';

/** Where files of a kind lie among an account's, and the endings by which the rest of the program knows them. */
const PLACES: Readonly<Record<SyncedFileKind, { folder: string; endings: readonly string[] }>> = {
  slides: { folder: 'slides', endings: ['pdf'] },
  recording: { folder: 'recordings', endings: HOME_AUDIO_EXTENSIONS },
  image: { folder: 'files', endings: ['png', 'jpg', 'jpeg', 'gif', 'webp', 'svg'] },
};

/**
 * The place of a file that came from another device: the folder has files under users' own names, so it is called after
 * its reference. That and the name were written by others, and mustn't lead anywhere else.
 */
export function placeOf({ id, kind, mime_type, original_name }: FileReference, storageRoot: string): string {
  const { folder, endings } = PLACES[kind];
  const own = extensionOf(original_name ?? '');
  const ending = endings.includes(own)
    ? own
    : (endings.find((one) => getMimeTypeFromExtension(`.${one}`) === mime_type) ?? endings[0]);
  const name = /^[\w-]{1,100}$/.test(id) ? id : createHash('sha256').update(id).digest('hex');
  return path.join(storageRoot, folder, `${name}.${ending}`);
}

/** Whatever lies there already stays. */
export function freePlace(place: string): string {
  if (!existsSync(place)) return place;
  const { dir, name, ext } = path.parse(place);
  return path.join(dir, `${name}-${Date.now()}${ext}`);
}
