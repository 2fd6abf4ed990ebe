/*
 * Plugs quizzes into the program: a settings namespace, the operations and an idle-time service
 * that resumes interrupted media uploads. That service and the removal of an account work on the
 * same stored list of unfinished quizzes.
 */
import type { Core, Room } from '#main/foundation/room.ts';
import { setupStudyHandlers } from './operations.ts';
import { forgetUnfinishedMedia, STUDY_SETTINGS, unfinishedMedia } from './settings.ts';

export const study: Room = {
  name: 'study',
  settings: [STUDY_SETTINGS],
  operations: setupStudyHandlers,
  services: [{ name: 'studyMedia', moment: 'whenIdle', start: finishLeftUploads }],
  removeAccountData: (accountId) => forgetUnfinishedMedia((quiz) => quiz.accountId === accountId),
};

/** What the end of the program has cut short. */
async function finishLeftUploads({ accounts }: Core): Promise<void> {
  if (unfinishedMedia().length === 0) return;
  const { finishMediaUploads } = await import('./media-upload.ts');
  // Two unfinished quizzes of one account need just one run.
  for (const accountId of new Set(unfinishedMedia().map((quiz) => quiz.accountId))) {
    accounts
      .run(accountId, finishMediaUploads)
      .catch((error) => console.error('[Study] media upload failed:', error));
  }
}
