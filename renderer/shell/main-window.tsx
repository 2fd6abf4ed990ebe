/*
 * Puts the main window together from its providers, the layout, and the dialogs and notices that
 * stand beside it. Account providers are nested within the window's, so they can build on those,
 * while the hosts placed after them see only the window's contexts. Notices sent through the
 * bridge are shown as toasts for as long as the window is mounted.
 */
import { lazy, Suspense, useEffect } from 'react';
import { api } from '#bridge/client/window.ts';
import { AccountContentReady } from '#renderer/accounts/app-account-navigation.tsx';
import { InvitationNotifications } from '#renderer/accounts/inbox/invitations.ts';
import { TransferDialogHost } from '#renderer/accounts/transfer/transfer-dialog-host.tsx';
import { WorkspaceSignals } from '#renderer/accounts/workspaces/workspace-signals.ts';
import { AutomationWindowHost } from '#renderer/automations/window/automation-window-host.tsx';
import { availableFeatures } from '#renderer/foundation/settings/available-features.ts';
import { webBootstrap } from '#renderer/foundation/web-build.ts';
import { showToast, Toast } from '#renderer/kit/toast.tsx';
import { TooltipProvider } from '#renderer/kit/tooltip.tsx';
import { MicModeBannerWrapper } from '#renderer/recording/mic-mode-banner-provider.tsx';
import { SettingsDialogHost } from '#renderer/settings/settings-dialog-host.tsx';
import { FolderKeywordsDialogHost } from '#renderer/sidebar/folders/folder-keywords-dialog.tsx';
import { AutoSummaryNotices } from '#renderer/summary/auto-summary-notices.tsx';
import { MainLayout } from './main-layout.tsx';
import { ACCOUNT_PROVIDERS, Providers, WINDOW_PROVIDERS } from './providers.tsx';
import { SignInForm } from './sign-in-form.tsx';
import { StartDialogs } from './start-dialogs.tsx';

/**
 * React's lazy needs a module with a default export, so the named one is wrapped. The chunk is
 * fetched when the dialog is first rendered, which happens only where webBootstrap() gives a
 * value.
 */
const WebDownloadDialog = lazy(async () => ({
  default: (await import('./web-download-dialog.tsx')).WebDownloadDialog,
}));

/**
 * The screens, and what any of them may open or hear of: a room's dialogs and notices stand beside the layout where they
 * belong to the account on screen, else below it with those of the window.
 */
export function MainWindow() {
  // The arrow returns what onNotice returns, and React runs that as the cleanup; with braces and
  // no return, the subscription would stay.
  useEffect(() => api.app.onNotice((text) => showToast(text, { duration: 8000 })), []);
  // Where a host stands decides which contexts it can read: moving one out of the account
  // providers takes the account's away from it. The toast is outside both groups and can use
  // neither.
  return (
    <TooltipProvider delayDuration={500}>
      <Providers of={WINDOW_PROVIDERS}>
        <Providers of={ACCOUNT_PROVIDERS}>
          <AccountContentReady />
          <MainLayout />
          <AutoSummaryNotices />
          <SettingsDialogHost />
          {availableFeatures.automations && <AutomationWindowHost />}
        </Providers>
        <SignInForm />
        <TransferDialogHost />
        <WorkspaceSignals />
        <InvitationNotifications />
        <StartDialogs />
        <FolderKeywordsDialogHost />
        <MicModeBannerWrapper />
        {webBootstrap() && (
          <Suspense fallback={null}>
            <WebDownloadDialog />
          </Suspense>
        )}
      </Providers>
      <Toast />
    </TooltipProvider>
  );
}
