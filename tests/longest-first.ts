import { BaseSequencer, type TestSpecification } from 'vitest/node';

/** Begun last, one of these would keep all other processors waiting. */
const LONGEST = [
  'tests/journeys/writing',
  'tests/journeys/slides',
  'tests/journeys/sign-in',
  'tests/journeys/settings',
  'tests/journeys/import-files',
  'tests/journeys/start',
  'tests/journeys/recording-window',
  'main/sync/service/removals',
  'tests/journeys/summary',
  'tests/journeys/automation-screens',
  'tests/journeys/floating-windows',
  'tests/journeys/study',
  'main/sync/service/incoming-texts',
  'main/sync/files/files',
  'tests/journeys/automations',
  'tests/journeys/sync-files',
  'tests/journeys/recording',
  'platform/speech/pipeline',
  'tests/journeys/mcp-servers',
  'tests/journeys/sync',
  'tests/journeys/teams',
  'main/sync/service/claims',
  'tests/journeys/transcript',
  'tests/journeys/wiki',
  'main/transcription/files/cloud-files',
  'tests/journeys/note-editor',
  'tests/journeys/transfers',
  'main/speech/pipeline/cloud-transcription',
  'tests/journeys/desktop-windows',
  'tests/journeys/import-links',
  'main/sync/service/desktop-sync-service',
  'platform/desktop/linux/silence',
  'main/extensions/mcp/service',
  'platform/audio/linux/adapter',
];

/** Those, then the other journeys, then what takes a few seconds at most. */
export class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const place = ({ moduleId, project }: TestSpecification) => {
      const index = LONGEST.findIndex((one) => moduleId.endsWith(`${one}.test.ts`));
      if (index >= 0) return index;
      return project.name === 'journeys' ? LONGEST.length : LONGEST.length + 1;
    };
    return (await super.sort(files)).toSorted((a, b) => place(a) - place(b));
  }
}
