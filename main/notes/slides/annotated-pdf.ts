import { AsyncResource } from 'node:async_hooks';
import { readFile, rename, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, extname } from 'node:path';
import { runAccountBackgroundOperation } from '#main/database/operation-context.ts';
import type { NoteComponent } from '#shared/notes/note-component.ts';
import { getMimeTypeFromExtension } from '../components/component-files.ts';
import { ANNOTATED_PDF_UPLOAD_QUIET_MS } from '../constants.ts';
import { DatabaseService } from '../database-service.ts';
import { refreshFileArtifactsAfterWrite } from '../files/file-artifacts.ts';
import { readFileFacts } from '../files/file-metadata-repository.ts';
import { storeNewFile } from '../files/stored-files.ts';
import { joinPdfs } from './joined-pdfs.ts';

/** The viewer saves drawn and written annotations into the slides file itself, every few seconds. */

let lastSave: Promise<unknown> = Promise.resolve();

/** One save after the other: each replaces the file that the one before has left. */
export function saveAnnotatedPdf(noteId: string, componentId: string, bytes: Uint8Array): Promise<string> {
  return betweenSaves(() => replaceSlidesFile(noteId, componentId, bytes));
}

/** For whoever else gives slides another file. */
export function betweenSaves<T>(work: () => Promise<T>): Promise<T> {
  const done = lastSave.then(work);
  lastSave = done.catch(() => {});
  return done;
}

/** Their files came from another device, and no window has read them since: what it saves is drawn on the old ones. */
export const unseenSlides = new Set<string>();

/**
 * The new file is complete before the old one goes. Its record changes in between, so that after a crash at any
 * moment the slides are found: under the new file's own name, or by its inode once it has moved.
 */
async function replaceSlidesFile(noteId: string, componentId: string, bytes: Uint8Array): Promise<string> {
  const { noteComponents, fileMetadata } = DatabaseService.getInstance();
  const components = await noteComponents.getNoteComponentsByNoteId(noteId);
  const { path, inode } = findSlidesFile(components, componentId);

  const newFile = { folder: dirname(path), originalFileName: basename(path), bytes };
  await storeNewFile(newFile, async (newPath) => {
    let newInode: string;
    try {
      if (unseenSlides.has(componentId)) await drawOnto(path, newPath);
      const facts = await readFileFacts(newPath, getMimeTypeFromExtension(extname(path)));
      newInode = (await fileMetadata.replaceFile(inode, facts)).inode;
    } catch (error) {
      await rm(newPath, { force: true });
      throw error;
    }
    await rename(newPath, path);
    await fileMetadata.updateFilePath(newInode, path);
  });
  return path;
}

async function drawOnto(unseen: string, saved: string): Promise<void> {
  const joined = await joinPdfs({ ours: saved, theirs: unseen, before: null });
  await writeFile(saved, joined ?? (await readFile(unseen)), { flush: true });
}

function findSlidesFile(
  components: readonly NoteComponent[],
  componentId: string,
): { path: string; inode: string } {
  const component = components.find(({ id }) => id === componentId);
  if (!component) throw new Error('Slides component not found for this note');
  if (component.component_type !== 'slides') throw new Error('Component is not a slides component');
  if (!component.file) throw new Error('Slides file path not found');
  return { path: component.file.file_path, inode: component.file.inode };
}

interface PendingUpload {
  readonly timer: NodeJS.Timeout;
  readonly start: () => Promise<void>;
}

const pendingUploads = new Map<string, PendingUpload>();

/** Annotating takes many saves; the file is uploaded again once they pause. */
export function markAnnotatedPdfForUpload(filePath: string, immediately: boolean): void {
  clearTimeout(pendingUploads.get(filePath)?.timer);
  pendingUploads.delete(filePath);
  // Bound to the account that saves: the end of the program starts waiting uploads from outside of it.
  const upload = AsyncResource.bind(() =>
    runAccountBackgroundOperation(() => refreshFileArtifactsAfterWrite(filePath)).catch((error) =>
      console.error('[AnnotatedPdf] The file could not be marked for upload:', error),
    ),
  );
  if (immediately) {
    void upload();
    return;
  }
  const start = () => {
    pendingUploads.delete(filePath);
    return upload();
  };
  pendingUploads.set(filePath, { timer: setTimeout(start, ANNOTATED_PDF_UPLOAD_QUIET_MS), start });
}

/** At the end of the program: what still waits would never be uploaded. */
export async function finishAnnotatedPdfUploads(): Promise<void> {
  const waiting = [...pendingUploads.values()];
  for (const { timer } of waiting) clearTimeout(timer);
  await Promise.all(waiting.map(({ start }) => start()));
}
