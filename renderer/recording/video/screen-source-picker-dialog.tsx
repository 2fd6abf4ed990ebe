/*
 * Shows the windows and screens that can be filmed as cards with a picture and hands the pressed
 * one to the caller. The dialog is the frame; the list inside it does the reading and shows a
 * spinner, a notice or the cards. A press goes from the card up to the dialog, which passes the
 * source on and then asks to be closed.
 */
import { useQuery } from '@tanstack/react-query';
import { AppWindow, Monitor } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { Button } from '#renderer/kit/button.tsx';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '#renderer/kit/dialog.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import {
  SCREEN_RECORDING_PERMISSION_ERROR,
  type ScreenCaptureSource,
} from '#shared/recording/meeting-video.ts';

/** Where macOS asks the user whether a program may film the screen. */
const SCREEN_RECORDING_SETTINGS_URL =
  'x-apple.systempreferences:com.apple.preference.security?Privacy_ScreenCapture';

/** Each opening looks anew: windows come and go. */
const sourcesRead = {
  queryKey: ['screen-sources'],
  // Wrapped in a function of its own, so that the context which the query library passes to
  // `queryFn` doesn't reach the bridge.
  queryFn: () => api.screenRecording.listSources(),
  staleTime: 0,
  gcTime: 0,
};

/** Lets the user choose what is filmed while a recording runs. */
export function ScreenSourcePickerDialog({
  open,
  onOpenChange,
  onSelect,
}: {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  onSelect: (source: ScreenCaptureSource) => void;
}) {
  const { t } = useTranslation('transcript');
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="max-w-[640px]">
        <DialogHeader>
          <DialogTitle>{t('screenRecordingPickerTitle')}</DialogTitle>
          <DialogDescription>{t('screenRecordingPickerDescription')}</DialogDescription>
        </DialogHeader>
        <ScreenSources
          onSelect={(source) => {
            // The choice comes first, so that the caller already has the source when it is told
            // about the closing.
            onSelect(source);
            onOpenChange(false);
          }}
        />
      </DialogContent>
    </Dialog>
  );
}

function ScreenSources({ onSelect }: { onSelect: (source: ScreenCaptureSource) => void }) {
  const { t } = useTranslation('transcript');
  const { data: sources = [], isFetching, error } = useQuery(sourcesRead);
  // `isFetching` holds for later fetches too, not just the first: an old list gives way to the
  // spinner, and nobody picks a window that may be gone.
  if (isFetching) {
    return (
      <div role="status" className="grid min-h-40 place-content-center justify-items-center gap-3 text-sm">
        <Spinner className="size-5" />
        {t('loadingScreenSources')}
      </div>
    );
  }
  // The error is looked at before the sources because a failed refetch keeps the earlier data:
  // with three old sources and an error, the notice is shown and not the three cards.
  if (error || sources.length === 0) {
    // Searched for within the text, since `String` puts the error's name in front of its message.
    // An empty list without an error gives the text `null`.
    const isForbidden = String(error).includes(SCREEN_RECORDING_PERMISSION_ERROR);
    return (
      <div className="grid min-h-40 place-content-center justify-items-center gap-2 text-center text-sm">
        <Monitor className="size-6 text-muted-foreground" aria-hidden />
        <p role="alert">{t(error ? 'screenSourcesLoadFailed' : 'screenSourcesEmpty')}</p>
        <p className="text-muted-foreground">{t('screenRecordingPermissionHint')}</p>
        {isForbidden && (
          <Button
            variant="outline"
            size="sm"
            onClick={() => api.app.openExternal(SCREEN_RECORDING_SETTINGS_URL)}
          >
            {t('screenRecordingOpenSettings')}
          </Button>
        )}
      </div>
    );
  }
  // Who may not film the screen doesn't see other programs' windows either, or only old ones.
  const isLimited = sources.every(({ kind }) => kind === 'window');
  // `every` is true of an empty list as well, but that case has returned above. Two windows alone
  // bring the hint; two windows and a screen don't.
  return (
    <>
      {isLimited && <p className="text-muted-foreground text-sm">{t('screenSourcesLimited')}</p>}
      <ul className="-m-1 grid max-h-[60vh] gap-3 overflow-y-auto p-1 sm:grid-cols-2">
        {sources.map((source) => (
          <li key={source.id}>
            <SourceCard source={source} onPress={() => onSelect(source)} />
          </li>
        ))}
      </ul>
    </>
  );
}

function SourceCard({ source, onPress }: { source: ScreenCaptureSource; onPress: () => void }) {
  const { t } = useTranslation('transcript');
  // Whatever isn't a window counts as a screen, for the text and the icon alike.
  const isWindow = source.kind === 'window';
  const kind = t(isWindow ? 'screenRecordingWindow' : 'screenRecordingScreen');
  const Icon = isWindow ? AppWindow : Monitor;
  // The label names the source and its kind together, so the picture keeps an empty `alt` and
  // isn't read out as well.
  return (
    <button
      type="button"
      aria-label={`${source.name} — ${kind}`}
      className="w-full overflow-hidden rounded-lg border text-left outline-none transition-colors hover:border-ring hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring"
      onClick={onPress}
    >
      <img src={source.thumbnailDataUrl} alt="" className="aspect-video w-full bg-muted object-cover" />
      <span className="flex items-center gap-2 p-2 text-sm">
        <Icon className="size-4 shrink-0 text-muted-foreground" aria-hidden />
        <span className="min-w-0">
          <span className="block truncate">{source.name}</span>
          <span className="block text-muted-foreground text-xs">{kind}</span>
        </span>
      </span>
    </button>
  );
}
