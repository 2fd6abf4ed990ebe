import { lazy, type ReactNode, Suspense, useEffect } from 'react';
import { api } from '#bridge/client/window.ts';
import { AccountContentReady, AppAccountNavigation } from '#renderer/accounts/app-account-navigation.tsx';
import { AiQuotaDialogProvider } from '#renderer/accounts/quota/ai-quota-dialog-provider.tsx';
import { LoginFormHost } from '#renderer/accounts/sign-in/login-form-host.tsx';
import { NavigationProvider } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { UserProvider } from '#renderer/foundation/user-provider.tsx';
import { webBootstrap } from '#renderer/foundation/web-build.ts';
import { showToast, Toast } from '#renderer/kit/toast.tsx';
import { TooltipProvider } from '#renderer/kit/tooltip.tsx';
import { ModelProvider } from '#renderer/models/model-provider.tsx';
import { NoteProvider } from '#renderer/notes/note-provider.tsx';
import { SidebarProvider } from '#renderer/notes/sidebar-provider.tsx';
import { BackgroundTranscriptionProvider } from '#renderer/recording/jobs/background-transcription-provider.tsx';
import {
  MicModeBannerProvider,
  MicModeBannerWrapper,
} from '#renderer/recording/mic-mode-banner-provider.tsx';
import { PipelineStateProvider } from '#renderer/recording/pipeline-state-provider.tsx';
import { RecordingProvider } from '#renderer/recording/recording-provider.tsx';
import { TranscriptionProvider } from '#renderer/recording/transcription-provider.tsx';
import { FolderKeywordsDialogHost } from '#renderer/sidebar/folders/folder-keywords-dialog.tsx';
import { AutoSummaryNotices } from '#renderer/summary/auto-summary-notices.tsx';
import { AppUpdateProvider } from '#renderer/updates/app-update-provider.tsx';
import { MainLayout } from './main-layout.tsx';
import { MediaAccessProvider } from './media-access-provider.tsx';
import { ModelMigration } from './model-migration/model-migration.tsx';

const WebDownloadDialog = lazy(async () => ({
  default: (await import('./web-download-dialog.tsx')).WebDownloadDialog,
}));

/** The notes of the account whose screen is shown. */
function AppSidebarProvider({ children }: { children: ReactNode }) {
  return <SidebarProvider accountId={useAccountId()}>{children}</SidebarProvider>;
}

/** Each provider may use those around it. */
export function MainWindow() {
  useEffect(() => api.app.onNotice((text) => showToast(text, { duration: 8000 })), []);
  return (
    <TooltipProvider delayDuration={500}>
      <UserProvider>
        <ModelProvider>
          <RecordingProvider>
            <MicModeBannerProvider>
              <TranscriptionProvider>
                <PipelineStateProvider>
                  <NavigationProvider>
                    {/* Outside of the account's screen: what they tell outlives a change of account. */}
                    <AppUpdateProvider>
                      <AiQuotaDialogProvider>
                        <AppAccountNavigation>
                          <AppSidebarProvider>
                            <NoteProvider>
                              <MediaAccessProvider>
                                <AccountContentReady />
                                <BackgroundTranscriptionProvider>
                                  <MainLayout />
                                </BackgroundTranscriptionProvider>
                                <AutoSummaryNotices />
                              </MediaAccessProvider>
                            </NoteProvider>
                          </AppSidebarProvider>
                        </AppAccountNavigation>
                      </AiQuotaDialogProvider>
                    </AppUpdateProvider>
                    <LoginFormHost />
                    <ModelMigration />
                    <FolderKeywordsDialogHost />
                    <MicModeBannerWrapper />
                    {webBootstrap() && (
                      <Suspense fallback={null}>
                        <WebDownloadDialog />
                      </Suspense>
                    )}
                  </NavigationProvider>
                </PipelineStateProvider>
              </TranscriptionProvider>
            </MicModeBannerProvider>
          </RecordingProvider>
        </ModelProvider>
      </UserProvider>
      <Toast />
    </TooltipProvider>
  );
}
