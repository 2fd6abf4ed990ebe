/*
 * Draws a row of chips on the home screen: one calls the caller's callback for a new note, one
 * goes to the game section where there is a game, and the others open dialogs. A single state
 * value names the open dialog, and dialogOf turns it into the props that each dialog takes. What
 * the dialogs show is imported lazily. The two recording dialogs go through OnceOpened, which
 * mounts them at the first opening and leaves them mounted afterwards.
 */
import { FilePlus, Gamepad2, type LucideIcon, Presentation, SquarePlay, Upload } from 'lucide-react';
import { type ComponentType, lazy, Suspense, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { Dialog, DialogContent, DialogHeader, DialogTitle } from '#renderer/kit/dialog.tsx';
import { hasGame } from './game-web-view.tsx';

/**
 * Shown inside the slides dialog, whose frame and title are drawn at once. The fallback there has
 * the shape of a video, so that the dialog has a height while this module loads.
 */
const SlideDropzone = lazy(async () => ({ default: (await import('./slide-dropzone.tsx')).SlideDropzone }));
const UploadRecordingDialog = lazy(async () => ({
  default: (await import('#renderer/recording/jobs/import-dialogs.tsx')).UploadRecordingDialog,
}));
const MediaImportDialog = lazy(async () => ({
  default: (await import('#renderer/recording/media-import/media-import-dialog.tsx')).MediaImportDialog,
}));

function QuickActionChip({
  icon: Icon,
  label,
  onClick,
}: {
  icon: LucideIcon;
  label: string;
  onClick: () => void;
}) {
  return (
    <button
      type="button"
      onClick={onClick}
      className="flex h-10 items-center gap-2 rounded-full border bg-card px-4 text-sm outline-none transition-colors hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring"
    >
      <Icon className="size-4 text-muted-foreground" strokeWidth={1.75} aria-hidden />
      {label}
    </button>
  );
}

/** The ways to a new note: from slides, an empty one, or from what was recorded elsewhere. */
export function HomeQuickActions({ onCreateNote }: { onCreateNote: () => void }) {
  const { t } = useTranslation('emptyState');
  const { t: tCommon } = useTranslation('common');
  const { navigate } = useNavigation();
  // Null while no dialog is open. One value instead of three booleans means that two dialogs can't
  // be open together.
  const [opened, setOpened] = useState<'slides' | 'uploadRecording' | 'mediaImport' | null>(null);
  // Gives the open state of one dialog. While opened is 'slides', dialogOf('slides').open is true
  // and dialogOf('mediaImport').open is false.
  const dialogOf = (name: NonNullable<typeof opened>) => ({
    open: opened === name,
    // A dialog that closes itself reports false, which sets null; true sets its own name and so
    // replaces whichever was open.
    onOpenChange: (open: boolean) => setOpened(open ? name : null),
  });
  return (
    <section aria-labelledby="quick-actions">
      <h2 id="quick-actions" className="px-1 font-semibold text-sm leading-7">
        {t('quickActions')}
      </h2>
      <div className="mt-1 flex flex-wrap gap-2">
        <QuickActionChip icon={Presentation} label={t('uploadPdf')} onClick={() => setOpened('slides')} />
        <QuickActionChip icon={FilePlus} label={t('createNote')} onClick={onCreateNote} />
        <QuickActionChip
          icon={Upload}
          label={t('uploadRecording')}
          onClick={() => setOpened('uploadRecording')}
        />
        <QuickActionChip
          icon={SquarePlay}
          label={t('mediaImport')}
          onClick={() => setOpened('mediaImport')}
        />
        {hasGame && (
          <QuickActionChip
            icon={Gamepad2}
            label={tCommon('squareZabbleGame')}
            onClick={() => navigate({ section: 'game' })}
          />
        )}
      </div>
      <Dialog {...dialogOf('slides')}>
        <DialogContent
          className="max-w-[560px]"
          overlayClassName="backdrop-blur-sm"
          aria-describedby={undefined}
        >
          <DialogHeader>
            <DialogTitle>{t('uploadSlides')}</DialogTitle>
          </DialogHeader>
          <Suspense fallback={<div className="aspect-video" />}>
            <SlideDropzone />
          </Suspense>
        </DialogContent>
      </Dialog>
      <OnceOpened dialog={UploadRecordingDialog} {...dialogOf('uploadRecording')} />
      <OnceOpened dialog={MediaImportDialog} {...dialogOf('mediaImport')} />
    </section>
  );
}

/**
 * What dialogOf returns, and all that a dialog has to accept to be handed to OnceOpened.
 */
interface OpenState {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

/** Loads a dialog when it is first wanted, and keeps it, so that it can fade when it closes. */
function OnceOpened({ dialog: Dialog, ...props }: OpenState & { dialog: ComponentType<OpenState> }) {
  // Nothing sets this back to false, so the dialog stays mounted with open at false after it
  // closes.
  const [isWanted, setWanted] = useState(false);
  // Set while rendering, not in an effect: React runs the component again straight away, so the
  // dialog appears in the same pass. Without the check of isWanted each render would set the state
  // again, and React would stop with an error about too many renders.
  if (props.open && !isWanted) setWanted(true);
  return isWanted ? (
    <Suspense>
      <Dialog {...props} />
    </Suspense>
  ) : null;
}
