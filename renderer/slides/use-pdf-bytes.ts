/*
 * Supplies the bytes of one PDF at a time, from the cache, from an unsaved version or from the
 * file, in that order. Saves and newly arrived files renew the cache, so that coming back to a PDF
 * shows its newer bytes. What was read is kept with its componentId, which keeps one PDF's bytes
 * from being handed out for another.
 */
import { useEffect, useState } from 'react';
import { api } from '#bridge/client/window.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import {
  findUnsavedPdf,
  isBeingSaved,
  onPdfSaved,
  tellOfNewerPdf,
} from '#renderer/pdf-viewer/annotated-pdfs.ts';
import { PdfCache } from './pdf-cache.ts';

interface ReadPdf {
  componentId: string;
  /** None when its file can't be read. */
  bytes: Uint8Array | undefined;
}

/** The bytes of the PDF on screen; none while it is read. */
export function usePdfBytes(accountId: AccountId, noteId: string, componentId: string | undefined) {
  const [cache] = useState(() => new PdfCache());
  const [read, setRead] = useState<ReadPdf>();
  useEffect(() => onPdfSaved((id, bytes) => cache.cachePdf(id, bytes)), [cache]);

  useEffect(() => {
    if (!componentId) return;
    // During a save the cached bytes may be behind, so the cache is passed over and readPdf looks
    // for the unsaved version.
    const cached = isBeingSaved(componentId) ? undefined : cache.takeCachedPdf(componentId);
    if (cached) {
      setRead({ componentId, bytes: cached });
      return;
    }
    let isCurrent = true;
    setRead(undefined);
    readPdf(accountId, noteId, componentId)
      .catch((error) => console.error('Failed to load the slides file:', error))
      .then((bytes) => {
        // Cached even if another PDF was chosen meanwhile; just the state is guarded. After a
        // failure bytes is undefined, which is stored too and makes hasFailed true.
        if (bytes) cache.cachePdf(componentId, bytes);
        if (isCurrent) setRead({ componentId, bytes: bytes ?? undefined });
      });
    return () => {
      isCurrent = false;
    };
  }, [accountId, noteId, componentId, cache]);

  useEffect(
    () =>
      api.noteComponents.onFileArrived(async ({ componentId: arrived }) => {
        // Done for PDFs that aren't on screen as well: their next showing reads the new file.
        cache.forget(arrived);
        if (arrived !== componentId) return;
        const bytes = await readFile(accountId, noteId, componentId).catch(() => undefined);
        if (!bytes) return;
        cache.cachePdf(componentId, bytes);
        // The viewer keeps what is being drawn there.
        setRead((shown) =>
          shown?.componentId === componentId && shown.bytes ? shown : { componentId, bytes },
        );
        // Told even when the state kept the bytes it had, since the viewer wouldn't learn of the
        // new ones otherwise.
        tellOfNewerPdf(componentId, bytes);
      }),
    [accountId, noteId, componentId, cache],
  );

  // Right after a switch, read still holds the former PDF; the ids differ, so this counts as
  // loading and not as failed.
  const isRead = read !== undefined && read.componentId === componentId;
  return { bytes: isRead ? read.bytes : undefined, hasFailed: isRead && !read.bytes };
}

async function readPdf(
  accountId: AccountId,
  noteId: string,
  componentId: string,
): Promise<Uint8Array | undefined> {
  return (await findUnsavedPdf(componentId)) ?? readFile(accountId, noteId, componentId);
}

async function readFile(
  accountId: AccountId,
  noteId: string,
  componentId: string,
): Promise<Uint8Array | undefined> {
  const answer = await getAccountDataApi(accountId).noteComponents.readSlidesFile(noteId, componentId);
  if (!answer.success) throw new Error(answer.error);
  return answer.fileData;
}
