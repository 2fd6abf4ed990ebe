import type { ComponentType } from 'react';
import { api } from '#bridge/client/window.ts';
import { AgentConnectStep } from './agents/agent-connect-step.tsx';
import { answerInTime } from './answer-in-time.ts';
import { CalendarConnectStep } from './calendar/calendar-connect-step.tsx';
import { FinishStep } from './finish/finish-step.tsx';
import { PermissionStep } from './permissions/permission-step.tsx';
import { ShortcutStep } from './shortcut/shortcut-step.tsx';
import { ProfessionStep } from './sign-in/profession-step.tsx';
import { SignInStep } from './sign-in/sign-in-step.tsx';
import { LocalAiStep } from './speech/local-ai-step.tsx';
import { SpeechStep } from './speech/speech-step.tsx';
import { TourStep } from './tour/tour-step.tsx';

export type OnboardingStep =
  | 'tour'
  | 'permissions'
  | 'speech'
  | 'local-ai'
  | 'signin'
  | 'profession'
  | 'calendar'
  | 'shortcut'
  | 'agents'
  | 'finish';

/**
 * What every step gets. It ends with `onComplete`, whether the user went on, chose "Later", or there was nothing to ask: then
 * the step draws nothing and calls it at once. Only signing in has something to tell, which the others leave out.
 *
 * The dialog can't be closed, so each step has a way on at all times, also without a network and when the core fails.
 * What it waits for before it draws or ends, it asks by `answerInTime`.
 */
export interface StepProps {
  onComplete(isSignedIn?: boolean): void;
}

interface StepEntry {
  Screen: ComponentType<StepProps>;
  /** The step after this one; null ends the onboarding. */
  next(isSignedIn: boolean): OnboardingStep | null | Promise<OnboardingStep>;
}

export const STEPS: Record<OnboardingStep, StepEntry> = {
  tour: { Screen: TourStep, next: () => 'permissions' },
  permissions: { Screen: PermissionStep, next: () => 'speech' },
  speech: { Screen: SpeechStep, next: () => 'local-ai' },
  'local-ai': { Screen: LocalAiStep, next: async () => ((await isSignedIn()) ? 'profession' : 'signin') },
  signin: { Screen: SignInStep, next: (isSignedIn) => (isSignedIn ? 'profession' : 'shortcut') },
  profession: { Screen: ProfessionStep, next: async () => ((await hasCalendar()) ? 'shortcut' : 'calendar') },
  calendar: { Screen: CalendarConnectStep, next: () => 'shortcut' },
  shortcut: { Screen: ShortcutStep, next: () => 'agents' },
  agents: { Screen: AgentConnectStep, next: () => 'finish' },
  finish: { Screen: FinishStep, next: () => null },
};

async function isSignedIn(): Promise<boolean> {
  try {
    return (await answerInTime(api.auth.getSession())).isAuthenticated;
  } catch (error) {
    console.error('Failed to check session:', error);
    return false;
  }
}

async function hasCalendar(): Promise<boolean> {
  try {
    return (await answerInTime(api.calendar.refresh())).connected;
  } catch (error) {
    console.error('Failed to check calendar connection:', error);
    return false;
  }
}
