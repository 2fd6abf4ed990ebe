import { safeBroadcast } from '#bridge/server/events.ts';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import type { Desktop } from '#platform/desktop/desktop.ts';
import type { ScreenCaptureSource } from '#shared/recording/meeting-video.ts';
import type { ScreenRecordingService } from './screen-recording.ts';

export interface MeetingVideos {
  /** Those of a run that crashed, or whose disk was full. */
  finishLeftFilms(): Promise<void>;
  close(): Promise<void>;
}

/** What windows may ask about meeting videos. The service itself is loaded with the first question. */
export function setupScreenRecordingHandlers({ filming }: Pick<Desktop, 'filming'>): MeetingVideos {
  let loading: Promise<ScreenRecordingService> | null = null;
  const videos = () => {
    loading ??= import('./screen-recording-service.ts').then((service) =>
      service.getScreenRecordingService(filming),
    );
    return loading;
  };

  createDomainHandlers('screenRecording', {
    listSources: () => listCaptureSources(filming),
    prepare: async (_caller, request) => (await videos()).prepare(request),
    finish: async (_caller, sessionId) => (await videos()).finish(sessionId),
    abort: async (_caller, sessionId) => (await videos()).abort(sessionId),
    listVideos: async (_caller, noteId) => (await videos()).listVideos(noteId),
    async deleteVideo(_caller, noteId, componentId) {
      const isDeleted = await (await videos()).deleteVideo(noteId, componentId);
      if (isDeleted) announceVideos(noteId);
      return isDeleted;
    },
  });

  return {
    async finishLeftFilms() {
      for (const noteId of await (await videos()).finishLeftFilms()) announceVideos(noteId);
    },
    close: async () => (await loading)?.close(),
  };
}

function announceVideos(noteId: string): void {
  const accountId = getAccountOperationContext()?.accountId ?? null;
  safeBroadcast('screenRecording:videosChanged', { accountId, noteId });
}

async function listCaptureSources(filming: Desktop['filming']): Promise<ScreenCaptureSource[]> {
  const sources = await filming.sources();
  return sources.map(({ id, name, kind, picture }) => ({
    id,
    name,
    kind,
    thumbnailDataUrl: `data:image/jpeg;base64,${Buffer.from(picture).toString('base64')}`,
  }));
}
