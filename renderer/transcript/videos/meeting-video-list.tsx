/*
 * Lists the videos of one note and keeps that list current while it is shown. The hook loads the
 * list when the note changes, when the window gets the focus or becomes visible, and when a notice
 * names this note. Loads may overlap, so a counter shared by them lets just the latest one set the
 * list. A player that has deleted its video calls back to have it taken out without another load.
 */
import { HardDrive, Video } from 'lucide-react';
import { useCallback, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { onRecordingChanged } from '#renderer/foundation/reads/change-notices.ts';
import { onMeetingVideoSaved } from '#renderer/recording/video/window-capture.ts';
import type { MeetingVideo } from '#shared/recording/meeting-video.ts';
import { MeetingVideoPlayer } from './meeting-video-player.tsx';

/** What was filmed beside the note's recording; nothing without videos. */
export function MeetingVideoList({ noteId }: { noteId: string | null }) {
  const { t } = useTranslation('transcript');
  const [videos, forget] = useMeetingVideos(noteId);
  if (noteId === null || videos.length === 0) return null;
  return (
    <section
      aria-label={t('meetingVideos')}
      className="mb-2 flex max-h-[45%] shrink-0 flex-col gap-2 overflow-y-auto px-4 @lg:mb-0 @lg:max-h-none @lg:w-60 @lg:pr-0 @lg:pb-3 @2xl:w-72"
    >
      <h3 className="flex flex-wrap items-center gap-x-1.5 whitespace-nowrap font-medium text-[13px]">
        <Video className="size-3.5" aria-hidden />
        {t('meetingVideos')}
        <span className="ml-auto flex items-center gap-1 font-normal text-muted-foreground text-xs">
          <HardDrive className="size-3" aria-hidden />
          {t('screenRecordingLocalOnly')}
        </span>
      </h3>
      {videos.map((video) => (
        <MeetingVideoPlayer key={video.componentId} noteId={noteId} video={video} onDeleted={forget} />
      ))}
    </section>
  );
}

/**
 * One shared empty list, so that a render without videos returns the same array each time.
 */
const NO_VIDEOS: readonly MeetingVideo[] = [];

function useMeetingVideos(noteId: string | null): [readonly MeetingVideo[], (componentId: string) => void] {
  // The note's id is kept beside its videos, so that a list can be told from that of another note.
  const [list, setList] = useState<{ noteId: string | null; videos: readonly MeetingVideo[] }>();
  const latestLoad = useRef(0);

  useEffect(() => {
    const load = async () => {
      // Numbers each load. If load 1 answers after load 2 has begun, its `own` is 1 while the
      // counter says 2, and its answer is dropped.
      const own = ++latestLoad.current;
      let videos = NO_VIDEOS;
      try {
        if (noteId !== null) videos = await api.screenRecording.listVideos(noteId);
      } catch (error) {
        // `videos` is still the empty list here, so a failed latest load leaves the note without
        // videos shown.
        if (own === latestLoad.current) console.error('[ScreenRecording] Failed to load videos:', error);
      }
      if (own === latestLoad.current) setList({ noteId, videos });
    };
    void load();
    const loadFor = (changedId: string) => {
      if (changedId === noteId) void load();
    };
    const loadWhenVisible = () => {
      if (document.visibilityState === 'visible') void load();
    };
    const stops = [
      api.screenRecording.onVideosChanged((change) => loadFor(change.noteId)),
      onMeetingVideoSaved(loadFor),
      // A line that was cut out of the recording moves the videos after it.
      onRecordingChanged(loadFor),
    ];
    addEventListener('focus', load);
    document.addEventListener('visibilitychange', loadWhenVisible);
    return () => {
      // Outdates any load still on its way, so that it can't set the list after the note has
      // changed or the view has gone.
      latestLoad.current++;
      for (const stop of stops) stop();
      removeEventListener('focus', load);
      document.removeEventListener('visibilitychange', loadWhenVisible);
    };
  }, [noteId]);

  const forget = useCallback(
    (componentId: string) =>
      setList(
        (held) =>
          held && { ...held, videos: held.videos.filter((video) => video.componentId !== componentId) },
      ),
    [],
  );
  // In the first render after a change of note the state still holds the last note's videos; they
  // are held back until the new load has answered.
  return [list?.noteId === noteId ? list.videos : NO_VIDEOS, forget];
}
