import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';

/** Annotated PDFs on their way into their files, also after their viewer has gone. */

/** The slides component that a PDF belongs to. */
export interface SlidesPlace {
  readonly accountId: AccountId;
  readonly noteId: string;
  readonly componentId: string;
  readonly title: string;
}

/** What the core hasn't taken: nothing else has these annotations. */
const unsaved = new Map<string, { place: SlidesPlace; bytes: Uint8Array }>();
const closing = new Map<string, Promise<unknown>>();
type PdfListener = (componentId: string, bytes: Uint8Array) => void;

function createPdfNews(): [subscribe: (listener: PdfListener) => () => void, tell: PdfListener] {
  const listeners = new Set<PdfListener>();
  return [
    (listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    (...news) => {
      for (const listener of listeners) listener(...news);
    },
  ];
}

/** What a file now holds, whoever had it saved: its viewer, or a notice after the viewer has gone. */
export const [onPdfSaved, tellOfSavedPdf] = createPdfNews();
/** What it holds since another device has drawn on the PDF. */
export const [onNewerPdf, tellOfNewerPdf] = createPdfNews();

/** How often that happened. */
const arrivals = new Map<string, number>();
onNewerPdf((componentId) => arrivals.set(componentId, (arrivals.get(componentId) ?? 0) + 1));

export async function writeAnnotatedPdf(
  place: SlidesPlace,
  bytes: Uint8Array,
  uploadImmediately: boolean,
): Promise<void> {
  const { accountId, noteId, componentId } = place;
  const { noteComponents } = getAccountDataApi(accountId);
  const known = arrivals.get(componentId);
  // Another try must not bring back what these bytes are newer than.
  if (unsaved.has(componentId)) unsaved.set(componentId, { place, bytes });
  try {
    const request = { noteId, componentId, fileData: bytes, uploadImmediately };
    const answer = await noteComponents.saveAnnotatedPdf(request);
    // Deleted meanwhile, perhaps on another device, the PDF needs nothing any more.
    if (!answer.success && (await noteComponents.getById(componentId))) throw new Error(answer.error);
    if (unsaved.get(componentId)?.bytes === bytes) unsaved.delete(componentId);
    // Else the core has joined the two, and these bytes are not what the file holds.
    if (arrivals.get(componentId) === known) tellOfSavedPdf(componentId, bytes);
  } catch (error) {
    unsaved.set(componentId, { place, bytes });
    throw error;
  }
}

/** A last save that goes on while its PDF has left the screen. Until it ends the file is an old one. */
export function rememberClosing(componentId: string, save: Promise<unknown>): void {
  const ended = save
    .catch(() => {})
    .finally(() => {
      if (closing.get(componentId) === ended) closing.delete(componentId);
    });
  closing.set(componentId, ended);
}

/** Settles when the file has what was last drawn, or can't have it; answers the PDF that the file lacks then. */
export async function findUnsavedPdf(componentId: string): Promise<Uint8Array | undefined> {
  await closing.get(componentId);
  return unsaved.get(componentId)?.bytes;
}

/** Whether what was last drawn isn't in the file yet, so that bytes read earlier are too old to show. */
export const isBeingSaved = (componentId: string) => closing.has(componentId) || unsaved.has(componentId);

export async function retryUnsavedPdf(componentId: string): Promise<void> {
  const left = unsaved.get(componentId);
  if (left) await writeAnnotatedPdf(left.place, left.bytes, true);
}

export async function saveLeftPdfs(): Promise<void> {
  await Promise.allSettled([...closing.values()]);
  await Promise.allSettled([...unsaved.keys()].map(retryUnsavedPdf));
}

export const listUnsavedPdfs = () => [...unsaved.values()].map(({ place }) => place);
