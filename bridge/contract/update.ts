import { operation, programDomain } from './operation.ts';

export interface AppUpdateState {
  status: 'idle' | 'checking' | 'downloading' | 'ready' | 'error';
  /** The version that is being downloaded or is ready. */
  version: string | null;
  /** 0 to 100 while downloading. */
  progressPercent: number | null;
  /** Only checks that the user asked for tell their failure. */
  errorMessage: string | null;
  /** The version before this one, when this is the first start after an update. */
  justUpdatedFrom: string | null;
}

export interface ReleaseNotesEntry {
  version: string;
  date: string;
  body: string;
  /** By language. */
  localizedBodies?: Record<string, string>;
}

export const update = programDomain<UpdateEvents>({ insideOnly: true }).operations({
  getState: operation([]).answers<AppUpdateState>(),
  /** Answers at once; what comes of the check is told by `stateChanged`. */
  check: operation([]).answers<AppUpdateState>(),
  /** Does nothing unless an update is ready and nothing is being recorded. */
  restartAndInstall: operation([]).answers<void>(),
  getReleaseNotes: operation([]).answers<ReleaseNotesEntry[]>(),
});

export interface UpdateEvents {
  stateChanged: AppUpdateState;
}
