import { BaseSequencer, type TestSpecification } from 'vitest/node';

/** Begun last, one of these would keep all other processors waiting. Each takes ten times as long as most. */
const LONGEST = [
  'main/models/local/local-model',
  'main/transcription/files/cloud-files',
  'platform/speech/pipeline',
  'platform/speech/helper-process',
  'main/sync/files/files',
  'main/audio/videos/screen-recording',
  'main/speech/pipeline/cloud-transcription',
  'main/study/study',
  'main/sync/store/take-over',
  'main/audio/files/recording-artifacts',
  'main/automations/runs/runs',
  'main/transcription/imports/audio-import',
  'main/audio/encoding/live-encoder',
  'main/transcription/gaps/gap-filler',
  'main/note-ai/slide-text/slide-text-recognition',
  'main/sync/service/removals',
  'main/sync/service/claims',
  'main/sync/service/desktop-sync-service',
  'main/transfers/killed-move',
  'main/sync/service/incoming-texts',
  'main/speech/speech-models',
  'main/transcription/links/youtube',
  'main/extensions/mcp/service',
  'resources/cli/cli',
  'tests/journeys/writing',
  'tests/journeys/settings',
  'tests/journeys/start',
  'tests/journeys/recording-window',
  'tests/journeys/mcp-servers',
  'tests/journeys/plugins',
  'tests/journeys/desktop-windows',
  'tests/journeys/recording',
  'tests/journeys/slides',
  'tests/journeys/automation-screens',
  'tests/journeys/transfers',
  'tests/journeys/wiki',
  'tests/journeys/summary',
  'tests/journeys/study',
];

export class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const place = ({ moduleId }: TestSpecification) => {
      const index = LONGEST.findIndex((one) => moduleId.endsWith(`${one}.test.ts`));
      return index < 0 ? LONGEST.length : index;
    };
    return (await super.sort(files)).toSorted((a, b) => place(a) - place(b));
  }
}
