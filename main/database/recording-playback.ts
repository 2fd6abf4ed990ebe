/**
 * The addresses under which windows play recordings. Each is a grant for one recording of one account; changing the
 * account ends them all. The audio room hands them out and checks them, everything that may end one calls here.
 */

export interface RecordingPlaybackRunner {
  /** In the selected account. */
  run<T>(work: () => T | Promise<T>): Promise<T>;
  /** Null is the signed-out device. */
  selected(): string | null;
}

/** What was true when the grant was given; a change of any of it ends the grant. */
export interface RecordingPlaybackGrant {
  readonly accountId: string | null;
  readonly componentId: string;
  readonly file: {
    readonly file_path: string;
    readonly channel_membership: string | null;
    readonly workspace_membership: string | null;
  };
  readonly revision: number;
}

interface RecordingPlayback {
  runner: RecordingPlaybackRunner | null;
  revision: number;
  /** By token, oldest first. */
  readonly grants: Map<string, RecordingPlaybackGrant>;
  /** Checks the grant behind an address and drops it when it no longer holds; set by the audio room. */
  resolve: ((url: string) => Promise<string | null>) | null;
}

export const recordingPlayback: RecordingPlayback = {
  runner: null,
  revision: 0,
  grants: new Map(),
  resolve: null,
};

export function invalidateRecordingPlayback(): void {
  recordingPlayback.revision += 1;
  recordingPlayback.grants.clear();
}

export function configureRecordingPlayback(runner: RecordingPlaybackRunner): void {
  invalidateRecordingPlayback();
  recordingPlayback.runner = runner;
}

/** Ends the grants whose recording the account may no longer play. */
export async function revalidateRecordingPlayback(): Promise<void> {
  for (const token of [...recordingPlayback.grants.keys()]) {
    await recordingPlayback.resolve?.(`orvo-media://recording/${token}`);
  }
}
