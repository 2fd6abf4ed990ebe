/*
 * Shows one video with its caption and a button that deletes it after a question. Once its
 * duration is known, the player registers with the shared playback registry, which can then pause
 * it or seek in it, and it reports its own state there on media events. Deletion takes the player
 * out of the registry and lets go of the file before it asks for the delete. If that fails, the
 * source, position and playing state are put back, and the reloaded metadata registers the player
 * again.
 */
import { LoaderCircle, Trash2 } from 'lucide-react';
import { useCallback, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from '#renderer/kit/alert-dialog.tsx';
import { Button } from '#renderer/kit/button.tsx';
import { showErrorToast, showSuccessToast } from '#renderer/kit/toast.tsx';
import { ToolButton } from '#renderer/kit/tool-button.tsx';
import { mediaAddress } from '#shared/media-address.ts';
import type { MeetingVideo } from '#shared/recording/meeting-video.ts';
import { useVideoPlayback } from './video-playback.tsx';

/** One video of a meeting, with its own controls. */
export function MeetingVideoPlayer({
  noteId,
  video,
  onDeleted,
}: {
  noteId: string;
  video: MeetingVideo;
  onDeleted: (componentId: string) => void;
}) {
  const { t, i18n } = useTranslation('transcript');
  const element = useRef<HTMLVideoElement>(null);
  const { componentId, timelineOffsetMs, capturedAt } = video;
  const { registerVideo, reportVideoState } = useVideoPlayback();
  const [isAsking, setIsAsking] = useState(false);
  const title = video.sourceName || video.title;

  // Starts as a function that does nothing, so that it can be called before the first
  // registration.
  const unregister = useRef(() => {});
  const register = useCallback(() => {
    const player = element.current;
    // The duration is NaN until the metadata is there and can be infinite for a stream. The
    // registry needs a finite length to tell which moments the video covers.
    if (!player || !Number.isFinite(player.duration) || player.duration <= 0) return;
    // Both metadata and duration events come here, so the earlier registration is ended before a
    // new one takes its place.
    unregister.current();
    unregister.current = registerVideo({
      componentId,
      durationMs: player.duration * 1000,
      timelineOffsetMs,
      pause: () => player.pause(),
      seekAndPlay(videoTimeMs) {
        // The registry counts in milliseconds and the element in seconds: 1500 becomes 1.5. The
        // promise of `play()` is handed back so that the registry learns of a refused start.
        player.currentTime = videoTimeMs / 1000;
        return player.play();
      },
    });
  }, [componentId, timelineOffsetMs, registerVideo]);
  // Reads the ref at unmount, not at mount, so that the latest registration is the one that ends.
  useEffect(() => () => unregister.current(), []);

  // `activate` is set on play and on a finished seek, since those show that this video is in use
  // even when it is paused. Time updates and pauses leave it unset, so a paused video that isn't
  // active can't take over by them.
  const report = (isPlaying: boolean, activate = false) =>
    reportVideoState(componentId, (element.current?.currentTime ?? 0) * 1000, isPlaying, activate);
  // Without an element the comparison is with undefined and gives false.
  const isPlaying = () => element.current?.paused === false;

  const deletion = useDeletion(element, noteId, video, () => unregister.current(), onDeleted);
  // Counts in decimal megabytes, with one decimal below ten: 4,560,000 bytes are shown as 4.6 and
  // 23,400,000 as 23.
  const size = new Intl.NumberFormat(i18n.language, {
    style: 'unit',
    unit: 'megabyte',
    maximumFractionDigits: video.fileSizeBytes < 10_000_000 ? 1 : 0,
  }).format(video.fileSizeBytes / 1_000_000);
  const captured =
    capturedAt &&
    new Date(capturedAt).toLocaleString(i18n.language, { dateStyle: 'medium', timeStyle: 'short' });
  return (
    <figure className="shrink-0 overflow-hidden rounded-lg bg-muted">
      {/* biome-ignore lint/a11y/useMediaCaption: what is said stands in the transcript beside it */}
      <video
        ref={element}
        src={mediaAddress(video.playbackUrl)}
        controls
        preload="metadata"
        aria-label={title}
        className="aspect-video w-full bg-black"
        onLoadedMetadata={register}
        onDurationChange={register}
        onPlay={() => report(true, true)}
        onPause={() => report(false)}
        onTimeUpdate={() => report(isPlaying())}
        onSeeked={() => report(isPlaying(), true)}
        onEnded={() => report(false)}
      />
      <figcaption className="flex items-center gap-2 py-1.5 pr-1.5 pl-3">
        <span className="min-w-0 flex-1">
          <span className="block truncate text-[13px]" title={title}>
            {title}
          </span>
          <span className="block truncate text-muted-foreground text-xs">
            {captured ? `${size} · ${captured}` : size}
          </span>
        </span>
        <ToolButton
          label={t('deleteMeetingVideo')}
          className="size-8"
          disabled={deletion.isRunning}
          onClick={() => setIsAsking(true)}
        >
          {deletion.isRunning ? (
            <LoaderCircle className="animate-spin" aria-hidden />
          ) : (
            <Trash2 aria-hidden />
          )}
        </ToolButton>
      </figcaption>
      <AlertDialog open={isAsking} onOpenChange={setIsAsking}>
        <AlertDialogContent size="sm">
          <AlertDialogHeader>
            <AlertDialogTitle>{t('deleteMeetingVideoDialogTitle')}</AlertDialogTitle>
            <AlertDialogDescription>{t('deleteMeetingVideoDialogDescription')}</AlertDialogDescription>
          </AlertDialogHeader>
          <AlertDialogFooter>
            <AlertDialogCancel disabled={deletion.isRunning}>{t('cancel')}</AlertDialogCancel>
            <Button
              variant="destructive"
              disabled={deletion.isRunning}
              onClick={() => void deletion.run().finally(() => setIsAsking(false))}
            >
              {t('moveVideoToTrash')}
            </Button>
          </AlertDialogFooter>
        </AlertDialogContent>
      </AlertDialog>
    </figure>
  );
}

/**
 * Runs one deletion at a time. `run` catches a failed delete itself and shows a toast, so the
 * dialog closes after either outcome.
 */
function useDeletion(
  element: React.RefObject<HTMLVideoElement | null>,
  noteId: string,
  { componentId, playbackUrl }: MeetingVideo,
  unregister: () => void,
  onDeleted: (componentId: string) => void,
) {
  const { t } = useTranslation('transcript');
  const [isRunning, setIsRunning] = useState(false);
  // The state disables the buttons only with the next render; the ref changes at once, so a second
  // call before that render returns early.
  const isUnderWay = useRef(false);

  const run = async () => {
    const player = element.current;
    if (!player || isUnderWay.current) return;
    isUnderWay.current = true;
    setIsRunning(true);
    // Must be read before the steps below: pausing changes `paused`, and loading without a source
    // resets the position.
    const { currentTime, paused } = player;
    player.pause();
    // Once unregistered, the events that the emptied player still fires are ignored by the
    // registry, because it no longer knows the id.
    unregister();
    // Some systems don't move a file that is open.
    player.removeAttribute('src');
    // Removing the attribute alone doesn't unload the media; `load()` makes the element drop it.
    player.load();
    try {
      // A refusal that comes as a false answer is thrown, so that it is handled like a rejected
      // call.
      if (!(await api.screenRecording.deleteVideo(noteId, componentId))) throw new Error('The video stays');
      onDeleted(componentId);
      showSuccessToast(t('meetingVideoMovedToTrash'));
    } catch (error) {
      console.error('[ScreenRecording] Failed to delete video:', error);
      // The source must be set by hand: React's `src` prop hasn't changed, so a render wouldn't
      // write the removed attribute again.
      restore(player, mediaAddress(playbackUrl), currentTime, !paused);
      showErrorToast(t('meetingVideoDeleteFailed'));
    } finally {
      isUnderWay.current = false;
      setIsRunning(false);
    }
  };
  return { isRunning, run };
}

function restore(player: HTMLVideoElement, address: string, time: number, wasPlaying: boolean): void {
  // The position can be set reliably once the metadata is there, so seeking and playing wait for
  // that event.
  const resume = () => {
    if (Number.isFinite(time)) player.currentTime = time;
    if (!wasPlaying) return;
    player
      .play()
      .catch((error) =>
        console.error('[ScreenRecording] Failed to resume video after delete failure:', error),
      );
  };
  // Added before the load starts so that the event can't be missed, and `once` so that a later
  // load doesn't jump back to this position.
  player.addEventListener('loadedmetadata', resume, { once: true });
  player.src = address;
  player.load();
}
