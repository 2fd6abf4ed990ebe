import { createContext, useContext } from 'react';
import type { BackgroundTranscriptionJob } from '#shared/recording/background-job.ts';

export interface BackgroundTranscription {
  /** The account's latest job, also a while after its end; a failure or the results of several files stay. */
  activeJob: BackgroundTranscriptionJob | null;
  /** The last one that went well, until somebody has made use of it. */
  completedJob: BackgroundTranscriptionJob | null;
  refreshActiveJob(): Promise<void>;
  consumeCompletedJob(jobId: string): void;
  clearActiveJob(): void;
  cancelJob(jobId: string): Promise<void>;
  monitorDialogOpen: boolean;
  /** Shows how far it is, and lets the user end it. */
  openMonitorDialog(): void;
  closeMonitorDialog(): void;
  /** Lets the user choose audio and video files that go on in this note. */
  openUploadToNote(noteId: string): void;
}

const nothing = async () => {};

/** Without a provider around it there are no jobs. */
export const BackgroundTranscriptionContext = createContext<BackgroundTranscription>({
  activeJob: null,
  completedJob: null,
  refreshActiveJob: nothing,
  consumeCompletedJob() {},
  clearActiveJob() {},
  cancelJob: nothing,
  monitorDialogOpen: false,
  openMonitorDialog() {},
  closeMonitorDialog() {},
  openUploadToNote() {},
});

/** Tells that the job has gone well. */
export const completedJobToast = (jobId: string) => `completed-job:${jobId}`;

export const useBackgroundTranscription = () => useContext(BackgroundTranscriptionContext);
