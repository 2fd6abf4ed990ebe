import type { SessionExpiredNotice } from '#bridge/contract/accounts.ts';
import { safeBroadcast } from '#bridge/server/events.ts';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import { runWithoutAccount } from '#main/database/operation-context.ts';
import { classifyAnalyticsError, trackEvent } from '#main/telemetry/analytics.ts';
import { MarketingMilestones, type PendingMilestone } from '#main/telemetry/marketing-milestones.ts';
import { identifyPostHogUser, setMarketingEventObserver } from '#main/telemetry/product-events.ts';
import { getAnalyticsStore } from '#main/telemetry/web-analytics.ts';
import { CodedError, type FailureAnswer, failureAnswer } from '#shared/coded-error.ts';
import { MILESTONE_TIMEOUT_MS } from '../constants.ts';
import type { AccountSyncService } from '../stores/account-sync-service.ts';
import { authSessionEvents, type SignOutResult } from './account-session.ts';
import type { AuthService } from './auth-service.ts';
import { platformName } from './sign-in-requests.ts';

/** What signing in and out needs of the rooms above. */
export interface AuthNeeds {
  /** From the first step of a recording's start to the last one of its stop. */
  isRecordingActive(): boolean;
  onRecordingEnded(listener: () => void): void;
  /** Lets windows save what the user typed last. */
  flushWindows(): Promise<unknown>;
  /** Saves what is open in the account. What can't be saved the user gives up, or stays for. */
  settleTexts(accountId: string): Promise<'saved' | 'given-up' | 'stay'>;
  cancelAutomaticSummaries(): void;
  openExternal(address: string): Promise<unknown>;
}

/** `auth` is bound to no account: it speaks for the selected one. */
export function setupAuthHandlers(auth: AuthService, sync: AccountSyncService, needs: AuthNeeds): void {
  const sessions = watchSessions(auth, sync, needs);
  observeMilestones(auth);
  const identify = () => identifyPostHogUser(auth.getCurrentUserId());
  identify();
  /** Whoever signs in again at once would lose the new session to the end of the sign-out. */
  let signingOut: Promise<unknown> = Promise.resolve();

  async function signOut(accountId?: string): Promise<SignOutResult | FailureAnswer> {
    if (needs.isRecordingActive()) return failureAnswer('recording_active');
    const userId = accountId ?? auth.getCurrentUserId();
    if (userId === null) return { success: true };
    // Another account may be selected by the time that this one is left.
    const account = auth.forAccount(userId);
    if (account.getCurrentUserId() === null) return { success: true };
    const isShown = userId === sync.selectedUserId;
    if (isShown) needs.cancelAutomaticSummaries();
    const texts = await needs.settleTexts(userId);
    if (texts === 'stay') return failureAnswer('unsaved_text');
    // The question may have stood there for long.
    if (needs.isRecordingActive()) return failureAnswer('recording_active');
    try {
      await sync.leaveAccount(userId, { mayLoseText: texts === 'given-up' });
      const result = await account.signOut();
      trackEvent('logged_out');
      identify();
      return result;
    } catch (error) {
      // The session is still there: the user finds everything as it was.
      await (isShown ? sync.selectAccount(userId) : sync.openAccount(userId)).catch(() => {});
      throw error;
    }
  }

  createDomainHandlers('auth', {
    async sendCode(_caller, email) {
      trackEvent('login_started', { method: 'email_otp' });
      return reportingFailure('send_otp', async () => {
        const result = await auth.sendOTP(email);
        if (result.success) trackEvent('otp_sent', { method: 'email_otp' });
        return result;
      });
    },

    async verifyCode(_caller, email, code) {
      if (needs.isRecordingActive()) {
        return { success: false, error: 'recording_active', errorCode: 'recording_active' };
      }
      return reportingFailure('verify_otp', async () => {
        await signingOut;
        const result = await auth.verifyOTP(email, code);
        if (!result.success) return result;
        await sessions.left(result.user.id);
        sessions.forgetNotice();
        await sync.activateAuthenticatedProfile();
        identify();
        trackEvent('logged_in');
        return { success: true, user: result.user };
      });
    },

    signOut(_caller, accountId) {
      const result = signOut(accountId);
      signingOut = Promise.allSettled([signingOut, result]);
      return result;
    },

    getSession: () => ({
      isAuthenticated: auth.isAuthenticated(),
      email: auth.getEmail(),
      user: auth.getUser(),
    }),

    async renewSessionIfNeeded() {
      if (!auth.isTokenExpiringSoon()) return { success: true };
      const result = await auth.refreshSession();
      return result.success ? { success: true } : result;
    },

    refreshProfile: () => auth.refreshUser(),
    getProfile: () => auth.getUserProfile(),
    setProfession: (_caller, profession) => auth.setProfession(profession),
    async openIntegrationsPage() {
      if (auth.apiUrl === '') throw new CodedError('unavailable', 'No cloud is set that has integrations');
      await needs.openExternal(`${auth.apiUrl}/account/integrations`);
    },
    takeSessionExpiredNotice: () => sessions.takeNotice(),
  });
}

type Step = 'send_otp' | 'verify_otp';

async function reportingFailure<Result extends { success: boolean; errorCode?: string }>(
  step: Step,
  work: () => Promise<Result>,
): Promise<Result> {
  const report = (reason: string) => trackEvent('login_failed', { method: 'email_otp', step, reason });
  try {
    const result = await work();
    if (!result.success) report(result.errorCode ?? 'unknown');
    return result;
  } catch (error) {
    report(classifyAnalyticsError(error));
    throw error;
  }
}

/**
 * Leaves an account when the cloud has ended its session, and tells the windows. One that isn't on screen, too: what needs
 * its session goes on when its notes open again.
 */
function watchSessions(auth: AuthService, sync: AccountSyncService, needs: AuthNeeds) {
  /** For windows that open too late to hear it. */
  let pending: SessionExpiredNotice | null = null;
  /** Left when the recording has ended, which may run into any of them. */
  const keptForRecording = new Map<string, SessionExpiredNotice>();

  const leaving = new Map<string, Promise<void>>();

  function leave(accountId: string): Promise<void> {
    const left = (async () => {
      await needs.flushWindows();
      await sync.leaveAccount(accountId);
    })().catch((error) => console.error('[Auth] Could not leave the expired account:', error));
    leaving.set(accountId, left);
    return left;
  }

  async function handleSessionExpired(notice: SessionExpiredNotice): Promise<void> {
    const { userId = null, email = null } = notice;
    if (userId !== null) {
      if (userId === sync.selectedUserId) pending = notice;
      if (needs.isRecordingActive()) {
        keptForRecording.set(userId, notice);
        console.warn('[Auth] Session of an account expired during a recording; keeping its workspace');
      } else await leave(userId);
    }
    safeBroadcast('auth:sessionExpired', { userId, email });
    identifyPostHogUser(auth.getCurrentUserId());
  }

  authSessionEvents.clear();
  // Both may come out of work in the account itself, which would be the wrong place to leave it from.
  authSessionEvents.on('expired', (notice) => void runWithoutAccount(() => handleSessionExpired(notice)));
  needs.onRecordingEnded(() => {
    for (const [userId, notice] of keptForRecording) {
      const wasShown = userId === sync.selectedUserId;
      // Told once more: the recording may have gone on for long since the first time.
      const tell = () => {
        pending = notice;
        safeBroadcast('auth:sessionExpired', notice);
      };
      void runWithoutAccount(() => leave(userId)).then(() => wasShown && tell());
    }
    keptForRecording.clear();
  });

  return {
    /** Settles once the account isn't being left any more: until then it can't be shown again. */
    left: (accountId: string) => leaving.get(accountId),
    takeNotice(): SessionExpiredNotice | null {
      const notice = pending;
      pending = null;
      return notice;
    },
    forgetNotice(): void {
      pending = null;
    },
  };
}

/** Tells the cloud when an account was first used and got its first summary. */
function observeMilestones(auth: AuthService): void {
  const store = getAnalyticsStore();
  const milestones = new MarketingMilestones({
    read: () => store.getMarketingMilestones(),
    write: (state) => store.setMarketingMilestones(state),
    send: (userId, milestone) => sendMilestone(auth, userId, milestone),
  });
  setMarketingEventObserver((event, userId) => milestones.observe(event, userId));
}

async function sendMilestone(auth: AuthService, userId: string, milestone: PendingMilestone): Promise<void> {
  if (auth.getCurrentUserId() !== userId) throw new Error('Account changed');
  const reply = await auth.authenticatedFetch(
    `${auth.apiUrl}/api/analytics/milestones`,
    {
      method: 'POST',
      body: JSON.stringify({ ...milestone, user_id: userId, platform: platformName() }),
      signal: AbortSignal.timeout(MILESTONE_TIMEOUT_MS),
    },
    { includesBody: true },
  );
  const isAcknowledged = reply.ok && (await reply.json()).ok === true;
  if (!isAcknowledged) throw new Error('Milestone not acknowledged');
}
