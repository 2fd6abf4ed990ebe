/** What is left of an account's allowance for the cloud's AI services. */
export interface UsageQuota {
  /** Whether there is a limit at all. */
  isFree: boolean;
  /** Null is unknown, not empty. */
  llmRemainingPercentage: number | null;
  audioRemainingPercentage: number | null;
  /** ISO time at which the allowance is renewed. */
  resetAt: string | null;
}
