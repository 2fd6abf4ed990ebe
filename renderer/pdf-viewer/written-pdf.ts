import { getDocument, type PDFDocumentProxy, VerbosityLevel } from 'pdfjs-dist';

/** The open PDF with all that is drawn and written on it. */
export async function writePdf(document: PDFDocumentProxy): Promise<Uint8Array> {
  const takesAway = takesSomethingAway(document);
  const bytes = await document.saveDocument();
  return takesAway ? writeAnew(bytes) : bytes;
}

/** An annotation of the file itself was deleted or changed: only those have an id yet. */
function takesSomethingAway({ annotationStorage }: PDFDocumentProxy): boolean {
  const { map } = annotationStorage.serializable as { map?: Map<string, { id?: string }> | null };
  return [...(map?.values() ?? [])].some(({ id }) => id !== undefined);
}

/**
 * Changes are written behind the old file, in which everybody can go on reading what the user has deleted. Written anew
 * it has its pages as they are, and nothing else.
 */
async function writeAnew(bytes: Uint8Array): Promise<Uint8Array> {
  const loading = getDocument({ data: bytes.slice(), verbosity: VerbosityLevel.ERRORS });
  try {
    const document = await loading.promise;
    // Some forms consist of other things than pages.
    return (await document.extractPages([{ document: null }])) ?? bytes;
  } catch (error) {
    console.error('What was deleted stays in the PDF:', error);
    return bytes;
  } finally {
    await loading.destroy();
  }
}
