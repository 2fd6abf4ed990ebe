/** Questions written, of those wanted. */
export interface StudyProgress {
  done: number;
  total: number;
}

/** What the line over a quiz that is being made says. */
export type StudyStage = { name: 'starting' } | { name: 'choosing' } | ({ name: 'writing' } & StudyProgress);

/** The first two are read before they go, however fast the quiz is made. */
export const STUDY_STAGE_MIN_HOLD_MS = 800;

export function studyStageFor(progress: StudyProgress | undefined): StudyStage {
  if (!progress) return { name: 'starting' };
  return progress.done > 0 ? { name: 'writing', ...progress } : { name: 'choosing' };
}

export function isSameStudyStage(one: StudyStage, other: StudyStage): boolean {
  if (one.name !== 'writing' || other.name !== 'writing') return one.name === other.name;
  return one.done === other.done && one.total === other.total;
}

/** None is left out on the way from the first. */
export function nextStage(current: StudyStage, target: StudyStage): StudyStage {
  return current.name === 'starting' && target.name !== 'starting' ? { name: 'choosing' } : target;
}

export const stageHolds = ({ name }: StudyStage) => name !== 'writing';
