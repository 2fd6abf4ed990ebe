/*
 * Decides in which order Vitest begins the test files, so that long ones don't start when the rest
 * is nearly done. Vitest's own order is taken first and then sorted by rank, from the list down to
 * the short tests.
 */
import { BaseSequencer, type TestSpecification } from 'vitest/node';

/** Begun last, one of these would keep all other processors waiting. */
const LONGEST = [
  'tests/journeys/slides',
  'tests/journeys/writing',
  'main/sync/service/incoming-texts',
  'tests/journeys/sync-files',
  'tests/journeys/settings',
  'tests/journeys/sign-in',
  'tests/journeys/start',
  'tests/journeys/wiki',
  'tests/journeys/import-files',
  'tests/journeys/recording-window',
  'tests/journeys/plugins',
  'tests/journeys/recording',
  'platform/speech/pipeline',
  'tests/journeys/floating-windows',
  'tests/journeys/mcp-servers',
  'tests/journeys/summary',
  'tests/journeys/sync',
  'tests/journeys/automations',
  'tests/journeys/automation-screens',
  'main/models/local/local-model',
  'main/sync/service/removals',
  'tests/journeys/hostile-notes',
  'main/sync/files/files',
  'tests/journeys/study',
  'scripts/run',
  'tests/journeys/desktop-windows',
  'tests/journeys/intro-cards',
  'main/sync/files/continued-recordings',
  'tests/journeys/teams',
  'main/transcription/files/cloud-files',
  'main/sync/service/claims',
  'main/sync/service/desktop-sync-service',
  'main/extensions/mcp/service',
  'platform/speech/helper-process',
  'main/speech/pipeline/cloud-transcription',
  'workers/speech/whisper',
  'main/speech/recording/recording-orchestrator',
  'main/sync/service/closed-channels',
  'platform/desktop/linux/silence',
];

/** Those, then the other journeys, then what takes a few seconds at most. */
export class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const place = ({ moduleId, project }: TestSpecification) => {
      // The ending is compared whole: `tests/journeys/sync` finds `sync.test.ts` but not
      // `sync-files.test.ts`. A file that is renamed without its entry here silently falls back to
      // one of the two later groups.
      const index = LONGEST.findIndex((one) => moduleId.endsWith(`${one}.test.ts`));
      if (index >= 0) return index;
      return project.name === 'journeys' ? LONGEST.length : LONGEST.length + 1;
    };
    // The sort is stable, so files of equal rank keep the order that Vitest gave them.
    return (await super.sort(files)).toSorted((a, b) => place(a) - place(b));
  }
}
