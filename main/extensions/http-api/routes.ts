/*
 * Builds the table that ties each method and path of the API to the code that answers it. The
 * router takes the table, picks the entry for a request, and wraps what its handler returns as the
 * answer's data. Simple facts are answered here, while operation calls, events, guide texts and
 * sound go on to other modules with the needs handed in.
 */
import { modelCatalogService } from '#main/models/catalog/model-catalog-service.ts';
import { getPipelineService } from '#main/speech/pipeline/pipeline-service.ts';
import type { AudioChunk } from '#shared/audio-chunk.ts';
import { getGroupModels } from '#shared/models/model-catalog.ts';
import type { EventStream } from './event-stream.ts';
import { guideText } from './guide.ts';
import { listOpenOperations, refreshSwitchedOff } from './open-operations.ts';
import { type CallNeeds, callFromOutside } from './outside-call.ts';
import type { RouteDefinition } from './router.ts';
import { readSoundBody } from './sound/read-sound.ts';
import { transcribeSound } from './sound/transcribe-sound.ts';

export interface RouteNeeds extends CallNeeds {
  readonly version: string;
  readonly events: EventStream;
}

/** All that the API answers. */
export function createRoutes(needs: RouteNeeds): RouteDefinition[] {
  const { accounts, events, version } = needs;
  const { platform } = process;
  return [
    {
      method: 'GET',
      path: '/api/status',
      // The router wraps this object too, so a client finds the version under data and sees one ok
      // outside it and one inside.
      handler: () => ({ ok: true, version, platform, uptime: process.uptime() }),
    },
    { method: 'GET', path: '/api/app/platform', handler: () => ({ platform }) },
    { method: 'GET', path: '/api/models', handler: listModels },
    { method: 'GET', path: '/api/transcribe/status', handler: () => ({ ready: isSpeechReady() }) },
    {
      method: 'POST',
      path: '/api/transcribe',
      readBody: readSoundBody,
      // The default applies only to undefined, when the request names no account. Null means the
      // device itself and must stay null.
      handler({ body, hungUp, accountId = accounts.selectedUserId }) {
        // A language that is no text is dropped without an error, and the sound is transcribed as
        // if none had been given.
        const language = typeof body.language === 'string' ? body.language : undefined;
        // The same accountId goes to both calls: one enters the account, the other records whose
        // work this is, so that leaving the account can end it.
        return accounts.run(accountId, () =>
          transcribeSound(body.audio as AudioChunk, language, accountId, hungUp),
        );
      },
    },
    { method: 'GET', path: '/api/events', handler: ({ response }) => events.connect(response) },
    {
      method: 'GET',
      path: '/api/call',
      // The refresh has to finish first, since the list is read right after it.
      async handler() {
        await refreshSwitchedOff();
        return listOpenOperations().map(({ nameOutside }) => nameOutside);
      },
    },
    { method: 'POST', path: '/api/call', handler: (request) => callFromOutside(needs, request) },
    { method: 'GET', path: '/api/guide', handler: () => guideText() },
    { method: 'GET', path: '/api/guide/:domain', handler: ({ params }) => guideText(params.domain) },
  ];
}

function listModels() {
  const catalog = modelCatalogService.getEffectiveCatalog();
  return {
    general: getGroupModels(catalog, 'general'),
    chat: getGroupModels(catalog, 'chat'),
    extraAI: getGroupModels(catalog, 'extra_ai'),
    meetingNotes: getGroupModels(catalog, 'meeting_notes'),
  };
}

/**
 * Idle counts as ready as well; any other pipeline state gives false.
 */
const isSpeechReady = () => ['ready', 'idle'].includes(getPipelineService().getPipelineState());
