import { operation, programDomain } from './operation.ts';

export const onboarding = programDomain().operations({
  /** The user has gone through the first steps, and won't be asked again, in whatever browser profile. */
  complete: operation([]).answers<void>({ windowOnly: true }),
});
