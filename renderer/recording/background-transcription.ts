import { createContext, useContext } from 'react';
import type { BackgroundTranscriptionJob } from '#shared/recording/background-job.ts';

export interface BackgroundTranscription {
  /** The account's latest job, also a while after its end. */
  activeJob: BackgroundTranscriptionJob | null;
  /** Shows how far it is, and lets the user end it. */
  openMonitorDialog(): void;
}

/** Without a provider around it there are no jobs. */
export const BackgroundTranscriptionContext = createContext<BackgroundTranscription>({
  activeJob: null,
  openMonitorDialog() {},
});

export const useBackgroundTranscription = () => useContext(BackgroundTranscriptionContext);
