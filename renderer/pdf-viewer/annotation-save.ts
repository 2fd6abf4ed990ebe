/** The quiet time after the last change before it is saved. */
export const PDF_ANNOTATION_AUTOSAVE_DEBOUNCE_MS = 1500;
/** Whoever draws all the time leaves no quiet time: then a change is saved between two strokes. */
const LONGEST_WAIT_MS = 10_000;
const BETWEEN_STROKES_MS = 50;

export type AnnotationSaveStatus = 'idle' | 'pending' | 'saving' | 'saved' | 'error';

/** What saving needs of the viewer and of the place where a document belongs. */
export interface AnnotationSaveNeeds<Document extends object, Place> {
  getDocument(): Document | null;
  /** Where an open document was read from. */
  placeOf(document: Document): Place | undefined;
  getHash(document: Document): string;
  savePdf(document: Document): Promise<Uint8Array | undefined>;
  /** From now on the document is saved onto these. */
  keepNewer(document: Document, bytes: Uint8Array): void;
  write(place: Place, bytes: Uint8Array, uploadImmediately: boolean): Promise<void>;
  /** Shows the saved PDF in place of the open one, so that its annotations become part of the pages. */
  reload(bytes: Uint8Array): Promise<void>;
  /** Reopening would take the pen, the caret or the selection from the user. */
  isInUse(): boolean;
  /** Strokes and text that the toolkit still keeps to itself become an annotation; false while the user is drawing. */
  takeUnfinished(): boolean;
  onStatus(status: AnnotationSaveStatus): void;
}

interface SaveOptions {
  force?: boolean;
  reloadAfterSave?: boolean;
}

/** Writes what is drawn and written on a PDF into its file: a moment after the last change, and before it closes. */
export class AnnotationAutosave<Document extends object, Place> {
  readonly #needs: AnnotationSaveNeeds<Document, Place>;
  readonly #savedHashes = new WeakMap<Document, string>();
  #timer: ReturnType<typeof setTimeout> | undefined;
  #isPending = false;
  /** When the oldest change came that no save has taken yet. */
  #waitsSince: number | undefined;
  #status: AnnotationSaveStatus = 'idle';
  #running: Promise<void> | undefined;
  #closers = 0;
  /** The running save began before newer pages came. */
  #isOvertaken = false;
  /** Saved while a tool was in use. */
  #toReopen: { document: Document; bytes: Uint8Array } | undefined;

  constructor(needs: AnnotationSaveNeeds<Document, Place>) {
    this.#needs = needs;
  }

  /** Comes often, also when nothing has changed: the hash decides. */
  onAnnotationChange = (): void => {
    this.#isPending = true;
    const document = this.#needs.getDocument();
    if (!this.#running && document && this.#isChanged(document)) this.#show('pending');
    this.#waitsSince ??= Date.now();
    const left = this.#waitsSince + LONGEST_WAIT_MS - Date.now();
    clearTimeout(this.#timer);
    this.#timer = setTimeout(
      () => {
        if (!this.#needs.takeUnfinished()) return this.onAnnotationChange();
        const isDrawing = left < PDF_ANNOTATION_AUTOSAVE_DEBOUNCE_MS;
        this.runAnnotationSave({ reloadAfterSave: !isDrawing }).catch((error) =>
          console.error('Failed to save the annotations:', error),
        );
      },
      Math.max(BETWEEN_STROKES_MS, Math.min(left, PDF_ANNOTATION_AUTOSAVE_DEBOUNCE_MS)),
    );
  };

  async runAnnotationSave({ force = false, reloadAfterSave = true }: SaveOptions = {}): Promise<void> {
    const document = this.#needs.getDocument();
    const place = document && this.#needs.placeOf(document);
    if (!document || !place) return;
    clearTimeout(this.#timer);
    this.#waitsSince = undefined;
    if (!force) {
      if (!this.#isPending) return;
      if (!this.#isChanged(document)) {
        this.#settleUnchanged();
        return this.reopenSaved();
      }
    }
    // The running one goes on until nothing has changed.
    if (this.#running) return this.#running;
    this.#show('saving');
    this.#running = this.#save(document, place, force, reloadAfterSave).finally(() => {
      this.#running = undefined;
    });
    return this.#running;
  }

  /** The save to wait for before the open document goes; none when there is nothing to save. */
  flushAnnotationsBeforeUnload = (): Promise<void> | undefined => {
    clearTimeout(this.#timer);
    this.#toReopen = undefined;
    this.#closers++;
    const save = this.#startLastSave();
    if (!save) {
      this.#closers--;
      return undefined;
    }
    return save.finally(() => {
      this.#closers--;
    });
  };

  /** Another device has drawn on the PDF, whose file holds these bytes now. What is drawn here goes onto them. */
  async takeNewer(bytes: Uint8Array): Promise<void> {
    const document = this.#needs.getDocument();
    if (!document) return;
    this.#needs.keepNewer(document, bytes);
    if (this.#running) this.#isOvertaken = true;
    else if (this.#isChanged(document)) this.onAnnotationChange();
    else {
      this.#toReopen = { document, bytes };
      await this.reopenSaved();
    }
  }

  /** Of the PDF that has just been opened: what became of the one before is told elsewhere. */
  showOpened(isUnsaved: boolean): void {
    this.#show(isUnsaved ? 'error' : 'idle');
  }

  /** What couldn't be saved is in the file after all. */
  showSavedLater(): void {
    const document = this.#needs.getDocument();
    if (this.#status === 'error' && document && !this.#isChanged(document)) this.#show('saved');
  }

  /** The user has put the tool away: what was saved meanwhile can become part of the pages. */
  async reopenSaved(): Promise<void> {
    const saved = this.#toReopen;
    if (!saved || this.#isPending || this.#running || this.#closers > 0 || this.#needs.isInUse()) return;
    this.#toReopen = undefined;
    if (saved.document === this.#needs.getDocument()) await this.#needs.reload(saved.bytes);
  }

  #startLastSave(): Promise<void> | undefined {
    const document = this.#needs.getDocument();
    if (this.#running) return this.#running;
    if (!document) return undefined;
    // A change that nothing has reported counts as well.
    if (!this.#isChanged(document)) {
      if (this.#isPending) this.#settleUnchanged();
      return undefined;
    }
    return this.runAnnotationSave({ force: true, reloadAfterSave: false });
  }

  #isChanged(document: Document): boolean {
    return this.#needs.getHash(document) !== (this.#savedHashes.get(document) ?? '');
  }

  #settleUnchanged(): void {
    this.#isPending = false;
    if (this.#status === 'pending') this.#show('idle');
  }

  #show(status: AnnotationSaveStatus): void {
    this.#status = status;
    this.#needs.onStatus(status);
  }

  async #save(document: Document, place: Place, force: boolean, reloadAfterSave: boolean): Promise<void> {
    const { isInUse, reload } = this.#needs;
    try {
      let bytes: Uint8Array;
      do {
        this.#isOvertaken = false;
        bytes = await this.#saveAnnotatedPdf(document, place, force);
        // What was drawn meanwhile, here or elsewhere, needs one more.
      } while (this.#isChanged(document) || this.#isOvertaken);
      this.#isPending = false;

      if (this.#closers === 0 && document === this.#needs.getDocument()) {
        if (reloadAfterSave && !isInUse()) {
          this.#toReopen = undefined;
          await reload(bytes);
        } else {
          this.#toReopen = { document, bytes };
        }
      }
      this.#show('saved');
    } catch (error) {
      this.#isPending = true;
      this.#show('error');
      throw error;
    }
  }

  async #saveAnnotatedPdf(document: Document, place: Place, uploadImmediately: boolean): Promise<Uint8Array> {
    const { getHash, savePdf, write } = this.#needs;
    const hash = getHash(document);
    const data = await savePdf(document);
    if (!data) throw new Error('The annotated PDF could not be made');
    await write(place, data, uploadImmediately);
    this.#savedHashes.set(document, hash);
    return data;
  }
}
