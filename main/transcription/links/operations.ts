/*
 * Answers the requests for notes from links, with one set of handlers for each site. Captions are
 * listed and imported within the request itself. Sound takes longer, so it runs as a background
 * job and the request gets only the job's id.
 */
import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { App } from '#main/foundation/app.ts';
import { isBackgroundJobActive } from '../jobs/background-job.ts';
import { InstagramReelError, isInstagramReelError } from './reel-error.ts';
import { isYoutubeTranscriptError, YoutubeTranscriptError } from './youtube-error.ts';

/** Notes from links. What does the work is loaded with the first of them: a start has no time for it. */
const importing = () => import('./link-import.ts');

export function setupYoutubeHandlers(): void {
  createDomainHandlers(
    'youtube',
    {
      async listCaptionLanguages(_caller, url, locale) {
        const [{ updateYtDlp }, { fetchAvailableLanguages }] = await Promise.all([
          import('./yt-dlp-binary.ts'),
          import('./youtube-video.ts'),
        ]);
        // Ready by the time that the user has chosen.
        void updateYtDlp();
        return fetchAvailableLanguages(url, locale);
      },
      async importCaptions(_caller, request) {
        return (await import('./youtube-captions.ts')).extractYoutubeTranscript(request);
      },
      async transcribeAudio(_caller, request) {
        const [{ startLinkJob }, youtube] = await Promise.all([importing(), import('./youtube-audio.ts')]);
        // Asked after the modules have loaded, with no await between this and startLinkJob, which
        // creates the job at once. An await in between would let a second request pass the same
        // check.
        if (isBackgroundJobActive()) throw new YoutubeTranscriptError('busy');
        const run = (jobId: string) => youtube.runYoutubeAudioTranscription(jobId, request);
        // This failure is for a run that itself rejects; runLinkImport reports a failed download
        // on its own.
        return startLinkJob('YouTube', request, run, youtube.YOUTUBE_AUDIO_FAILURE);
      },
    },
    { isExpectedError: isYoutubeTranscriptError },
  );
}

export function setupInstagramHandlers({ desktop }: Pick<App, 'desktop'>): void {
  createDomainHandlers(
    'instagram',
    {
      async transcribeAudio(_caller, request) {
        const [{ startLinkJob }, reels] = await Promise.all([importing(), import('./instagram-reel.ts')]);
        // As with YouTube, the check must stay behind the await and directly before the start of
        // the job.
        if (isBackgroundJobActive()) throw new InstagramReelError('busy');
        const run = (jobId: string) => reels.runInstagramReelTranscription(desktop, jobId, request);
        return startLinkJob('Instagram', request, run, reels.INSTAGRAM_AUDIO_FAILURE);
      },
    },
    { isExpectedError: isInstagramReelError },
  );
}
