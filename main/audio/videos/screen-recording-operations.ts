/*
 * Answers what windows ask about screen recording and passes nearly all of it to one service,
 * which is imported when first needed. Listing the capture sources goes straight to the platform
 * and doesn't load that service. Deleted videos and films finished after a restart are broadcast,
 * so that windows can renew their lists.
 */
import { safeBroadcast } from '#bridge/server/events.ts';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import type { Desktop } from '#platform/desktop/desktop.ts';
import type { ScreenCaptureSource } from '#shared/recording/meeting-video.ts';
import type { ScreenRecordingService } from './screen-recording.ts';

type Filming = Desktop['filming'];

/**
 * Holds the promise and not the service, so that questions arriving during the import share it
 * instead of starting another.
 */
let loading: Promise<ScreenRecordingService> | null = null;

/** Loaded with the first question. */
function videos(filming: Filming): Promise<ScreenRecordingService> {
  loading ??= import('./screen-recording-service.ts').then((service) =>
    service.getScreenRecordingService(filming),
  );
  return loading;
}

/** What windows may ask about meeting videos. */
export function setupScreenRecordingHandlers({ filming }: Pick<Desktop, 'filming'>): void {
  createDomainHandlers('screenRecording', {
    listSources: () => listCaptureSources(filming),
    prepare: async (_caller, request) => (await videos(filming)).prepare(request),
    finish: async (_caller, sessionId) => (await videos(filming)).finish(sessionId),
    abort: async (_caller, sessionId) => (await videos(filming)).abort(sessionId),
    listVideos: async (_caller, noteId) => (await videos(filming)).listVideos(noteId),
    async deleteVideo(_caller, noteId, componentId) {
      const isDeleted = await (await videos(filming)).deleteVideo(noteId, componentId);
      if (isDeleted) announceVideos(noteId);
      return isDeleted;
    },
  });
}

/** Those of a run that crashed, or whose disk was full. */
export async function finishLeftFilms({ desktop }: { desktop: Pick<Desktop, 'filming'> }): Promise<void> {
  // A note with two left films comes back twice and is announced twice.
  for (const noteId of await (await videos(desktop.filming)).finishLeftFilms()) announceVideos(noteId);
}

export async function closeMeetingVideos(): Promise<void> {
  // If nobody has asked about videos, this is null and closing doesn't import the service just to
  // shut it down.
  await (await loading)?.close();
}

function announceVideos(noteId: string): void {
  const accountId = getAccountOperationContext()?.accountId ?? null;
  safeBroadcast('screenRecording:videosChanged', { accountId, noteId });
}

async function listCaptureSources(filming: Filming): Promise<ScreenCaptureSource[]> {
  const sources = await filming.sources();
  // The picture's bytes go inline as base64, so a window can show them without a further request.
  return sources.map(({ id, name, kind, picture }) => ({
    id,
    name,
    kind,
    thumbnailDataUrl: `data:image/jpeg;base64,${Buffer.from(picture).toString('base64')}`,
  }));
}
