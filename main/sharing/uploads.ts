/*
 * Brings the files of a shared note to the places that the cloud's answer names. `uploadFiles`
 * pairs each ticket with its PDF, recording or image. A file on this device then goes out through
 * `upload`, while one marked as synced is copied inside the cloud by `copySyncedFile`. Both say by
 * a boolean whether the file got there, and these are gathered into one flag for each kind of
 * file.
 */
import { existsSync, openAsBlob } from 'node:fs';
import { rm } from 'node:fs/promises';
import path from 'node:path';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { makeTemporaryFolder } from '#main/foundation/files/temporary-folder.ts';
import { networkFetch } from '#main/foundation/network/network-fetch.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { copyPdfForOthers } from '#main/notes/slides/pdf-copy.ts';
import { DesktopSyncBlobClient } from '#main/sync/files/blob-client.ts';
import { reportHttpResponseFailure, reportNetworkException } from '#main/telemetry/failure-reports.ts';
import { networkThatEndsSilence } from '#platform/network/system-network.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import type {
  ShareableImage,
  ShareableSlides,
  ShareNoteData,
  SharePayloadComponents,
  ShareUploadFailures,
} from '#shared/sharing/share-records.ts';
import { findImageFile } from './collect-note.ts';
import { UPLOAD_SILENCE_MS } from './constants.ts';
import { shareAccount } from './share-cloud.ts';

/** Where the cloud wants a file that a link lacks. */
interface UploadTicket {
  url: string;
  /**
   * PUT when it is absent.
   */
  method?: string;
  /**
   * These win over the content type that `upload` sets itself.
   */
  headers?: Record<string, string>;
}

interface FileToSend {
  path: string;
  contentType: string;
}

/** Most recordings. */
const DEFAULT_AUDIO_TYPE = 'audio/mpeg';

/**
 * Sends what the cloud's answer asks for, one file after the other. A link without one of its files is still good, so
 * nothing here fails.
 */
export async function uploadFiles(
  answer: Record<string, unknown>,
  payload: SharePayloadComponents,
  { components: note }: ShareNoteData,
): Promise<ShareUploadFailures> {
  // Tickets and PDFs are matched by position, so both lists start with the main PDF and go on with
  // the extra ones in their order. When the payload has no slides, the list is empty and no PDF is
  // sent, whatever the answer asks for.
  const pdfs = note.slides && payload.slides ? [note.slides, ...note.extraSlides] : [];
  const tickets = [answer.slidesUpload, ...listOf(answer.extraSlidesUploads)];
  let slidesUploadFailed = false;
  for (const [index, pdf] of pdfs.entries()) {
    // Without a ticket nothing is asked for, which is no failure.
    const ticket = readTicket(tickets[index]);
    if (ticket && !(await uploadSlides(ticket, pdf))) slidesUploadFailed = true;
  }

  const audioTicket = payload.audio && note.audio && readTicket(answer.audioUpload);
  const audioUploadFailed =
    !!audioTicket &&
    !!note.audio &&
    !(await upload(audioTicket, await findFile(note.audio.componentId, 'recording'), 'share.audio_upload'));

  // Only images that are in the payload may go out; without any, the set is empty.
  const chosen = new Set(payload.images?.map(({ id }) => id));
  let imagesUploadFailed = false;
  for (const asked of listOf(answer.imageUploads)) {
    const ticket = readTicket(asked);
    const image = note.images.find(({ id }) => isPlainObject(asked) && asked.id === id && chosen.has(id));
    // A ticket for an image that the note lacks or that was not chosen counts as failed, and
    // nothing is sent.
    if (ticket && !(image && (await uploadImage(ticket, image)))) imagesUploadFailed = true;
  }
  return { slidesUploadFailed, audioUploadFailed, imagesUploadFailed };
}

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/**
 * An empty address counts as no ticket.
 */
function readTicket(value: unknown): UploadTicket | null {
  return isPlainObject(value) && typeof value.url === 'string' && value.url
    ? (value as unknown as UploadTicket)
    : null;
}

async function uploadSlides(ticket: UploadTicket, pdf: ShareableSlides): Promise<boolean> {
  // Such a PDF needs no local file. A size that isn't known is passed as 0.
  if (pdf.source === 'synced' && pdf.fileRefId)
    return copySyncedFile(ticket, pdf.fileRefId, pdf.sizeBytes ?? 0);
  const file = await findFile(pdf.componentId, 'slides');
  // `upload` logs the missing file and answers false.
  if (!file) return upload(ticket, null, 'share.slides_upload');
  // Others get a copy in which nobody can read what was deleted.
  const folder = await makeTemporaryFolder('share');
  try {
    const copy = path.join(folder, 'slides.pdf');
    await copyPdfForOthers(file.path, copy);
    // The `await` matters: without it the folder would be removed below while the copy is still
    // being sent, and a failure would miss the `catch`.
    return await upload(ticket, { path: copy, contentType: 'application/pdf' }, 'share.slides_upload');
  } catch (error) {
    console.error('[ShareService] No copy of a PDF could be made:', error);
    return false;
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

async function uploadImage(ticket: UploadTicket, image: ShareableImage): Promise<boolean> {
  // For a synced image the id is also that of its file in the cloud.
  if (image.source === 'synced') return copySyncedFile(ticket, image.id, image.sizeBytes);
  const file = await findImageFile(image.id);
  return upload(ticket, file ? { path: file, contentType: image.mimeType } : null, 'share.image_upload');
}

/** As the store has it now: a note may have changed since it was collected. */
async function findFile(componentId: string, type: 'slides' | 'recording'): Promise<FileToSend | null> {
  const { noteComponents, fileMetadata } = DatabaseService.getInstance();
  const component = await noteComponents.getNoteComponentById(componentId);
  // A component that is gone, has another type or has no file is treated alike: there is nothing
  // to send.
  if (component?.component_type !== type || !component.file_inode) return null;
  const file = await fileMetadata.getFileByInode(component.file_inode);
  // The row can outlast the file it describes.
  if (!file || !existsSync(file.file_path)) return null;
  // Only recordings use this type; a PDF is sent as a copy with a type of its own.
  return { path: file.file_path, contentType: file.mime_type || DEFAULT_AUDIO_TYPE };
}

/** Whether it got there. */
async function upload(
  { url, method = 'PUT', headers }: UploadTicket,
  file: FileToSend | null,
  operation: string,
): Promise<boolean> {
  if (!file) {
    console.error(`[ShareService] Upload requested but file missing: ${operation}`);
    return false;
  }
  const context = { operation, service: 'external' } as const;
  // Ends the transfer when the account's operation is left. Outside of such an operation there is
  // no signal, and the request goes without one.
  const signal = getAccountOperationContext()?.leaving;
  try {
    const sent = new Headers({ 'Content-Type': file.contentType });
    // Set after the content type, so a header from the ticket replaces it.
    for (const [name, value] of Object.entries(headers ?? {})) sent.set(name, value);
    const request: RequestInit & { dispatcher: unknown } = {
      method,
      headers: sent,
      // Read as it goes out. It fails when the file is written to meanwhile, as a running recording is.
      body: await openAsBlob(file.path),
      // Else all that was sent is kept for a second try elsewhere.
      redirect: 'error',
      dispatcher: networkThatEndsSilence(UPLOAD_SILENCE_MS),
      ...(signal && { signal }),
    };
    const reply = await networkFetch(url, request, { timeoutMs: 0 });
    // Only the status counts; giving up the body frees the connection.
    await reply.body?.cancel();
    // A refusal arrives as a reply, not as an exception, so it is reported here and not in the
    // `catch`.
    if (!reply.ok) reportHttpResponseFailure(context, reply);
    return reply.ok;
  } catch (error) {
    reportNetworkException(context, error);
    console.error(`[ShareService] ${operation} failed:`, error);
    return false;
  }
}

/** From one place of the cloud to another: the file may never have been on this device. */
async function copySyncedFile({ url }: UploadTicket, fileRefId: string, sizeBytes: number): Promise<boolean> {
  const account = shareAccount();
  try {
    // Without an account there is nobody to copy for, and the file counts as not sent.
    if (!account) return false;
    const signal = getAccountOperationContext()?.leaving;
    await new DesktopSyncBlobClient(account).copyToShare(fileRefId, url, sizeBytes, signal);
    return true;
  } catch (error) {
    reportNetworkException({ operation: 'share.copy', service: 'orvo-llm' }, error);
    console.error('[ShareService] A synced file could not be copied:', error);
    return false;
  }
}
