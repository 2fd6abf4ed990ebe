/*
 * Turns one PDF, dropped on the box or chosen in the file dialog, into a new note with that PDF
 * attached. Both ways end in `upload`, which checks the type, reads the bytes, creates the note
 * and then hands its id to `saveSlides`. Failures up to and including the note's creation show in
 * the alert under the box. A failure to save the slides shows as a toast instead, since the note
 * already exists by then.
 */
import { CircleX, Presentation } from 'lucide-react';
import { type DragEvent, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useAccountDataApi, useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { notifyNoteSlidesChanged } from '#renderer/foundation/reads/change-notices.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { useCreateNote } from '#renderer/notes/use-create-note.ts';

const PDF_TYPE = 'application/pdf';

/**
 * A `dragenter` that isn't cancelled tells the browser that the element takes no drops.
 */
const keep = (event: DragEvent) => event.preventDefault();

/** Makes a note from the slides of a lecture. */
export function SlideDropzone() {
  const { t } = useTranslation('emptyState');
  const accountId = useAccountId();
  const client = useAccountDataApi(accountId);
  const { createNote } = useCreateNote(accountId);
  const picker = useRef<HTMLInputElement>(null);
  const [isDragOver, setDragOver] = useState(false);
  const [isUploading, setUploading] = useState(false);
  const [error, setError] = useState<string | null>(null);

  // Catches its own failures, so `upload` sees it succeed either way and `error` stays empty. The
  // note is kept, without slides.
  const saveSlides = async (noteId: string, file: File, fileData: Uint8Array) => {
    try {
      const result = await client.noteComponents.saveSlidesFile({ noteId, fileName: file.name, fileData });
      // A refused save comes back as a result, not as a rejection. Throwing sends both kinds of
      // failure to the same catch.
      if (!result.success) throw new Error(result.error);
      notifyNoteSlidesChanged(noteId, accountId);
    } catch (failure) {
      console.error('Failed to save the slides of a new note:', failure);
      // The new note is open by now, and this box gone. What the core says is for the log: it knows one language.
      showErrorToast(t('fileSaveError'));
    }
  };

  const upload = async (file: File) => {
    // `accept` on the input is only a hint that the file dialog lets people switch off, so chosen
    // files are checked here as well.
    if (file.type !== PDF_TYPE) return setError(t('pdfOnlyError'));
    // While this is set, the box takes no pointer events and its button isn't drawn, which keeps a
    // second upload from being started there.
    setUploading(true);
    setError(null);
    try {
      // Read before the note is made, so a file that can't be read leaves no empty note behind.
      const fileData = new Uint8Array(await file.arrayBuffer());
      // Only the ending goes, in any case: "Week 1.PDF" gives "Week 1", and "a.pdf.pdf" gives
      // "a.pdf". The inner catch swaps the failure for a translated text, which the outer one
      // shows, and keeps the original as `cause` for the log.
      const note = await createNote({ title: file.name.replace(/\.pdf$/i, '') }).catch((failure) => {
        throw new Error(t('noteCreationError'), { cause: failure });
      });
      await saveSlides(note.id, file, fileData);
    } catch (failure) {
      console.error('Failed to make a note from slides:', failure);
      setError((failure instanceof Error && failure.message) || t('uploadError'));
    } finally {
      setUploading(false);
    }
  };

  const drop = (event: DragEvent) => {
    event.preventDefault();
    setDragOver(false);
    // The first PDF wins and the rest is passed over: of notes.txt, a.pdf and b.pdf, only a.pdf is
    // uploaded.
    const file = [...event.dataTransfer.files].find(({ type }) => type === PDF_TYPE);
    if (file) void upload(file);
    else setError(t('pdfOnlyError'));
  };

  return (
    <div className="mx-auto grid w-full max-w-[500px] gap-3">
      {/* biome-ignore lint/a11y: the button inside does the same for the keyboard */}
      <div
        onClick={() => picker.current?.click()}
        onDragEnter={keep}
        onDragOver={(event) => {
          // The browser fires `drop` only on an element that cancels this event.
          event.preventDefault();
          setDragOver(true);
        }}
        onDragLeave={() => setDragOver(false)}
        onDrop={drop}
        className={cn(
          'grid aspect-video place-content-center justify-items-center gap-4 rounded-xl border-2 border-dashed p-6 break-words-whole text-center text-muted-foreground text-sm transition-colors',
          isDragOver && 'border-primary bg-primary/8',
          isUploading && 'pointer-events-none opacity-60',
        )}
      >
        {isUploading ? (
          <div role="status" className="flex items-center gap-2">
            <Spinner />
            {t('uploading')}
          </div>
        ) : (
          <>
            <Presentation className="size-10" strokeWidth={1.25} aria-hidden />
            {t('dropInstructions')}
            <Button
              variant="outline"
              size="sm"
              onClick={(event) => {
                // Otherwise the click would go on to the box around the button, which opens the
                // picker too.
                event.stopPropagation();
                picker.current?.click();
              }}
            >
              {t('selectFile')}
            </Button>
          </>
        )}
      </div>
      <input
        ref={picker}
        type="file"
        accept=".pdf"
        hidden
        onClick={(event) => event.stopPropagation()}
        onChange={(event) => {
          // Taken out before the value is cleared, because clearing empties the list of files too.
          const [file] = event.target.files ?? [];
          // The same file can be chosen again after a failure.
          event.target.value = '';
          if (file) void upload(file);
        }}
      />
      {error && (
        <p
          role="alert"
          className="flex items-center gap-2 rounded-md bg-destructive/10 px-3 py-2 text-destructive text-sm"
        >
          <CircleX className="size-4 shrink-0" aria-hidden />
          {error}
        </p>
      )}
    </div>
  );
}
