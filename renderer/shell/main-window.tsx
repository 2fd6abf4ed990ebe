import { lazy, type ReactNode, Suspense, useEffect } from 'react';
import { api } from '#bridge/client/window.ts';
import { showToast, Toast } from '#renderer/kit/toast.tsx';
import { TooltipProvider } from '#renderer/kit/tooltip.tsx';
import { AccountContentReady, AppAccountNavigation } from '../accounts/app-account-navigation.tsx';
import { LoginFormHost } from '../accounts/sign-in/login-form-host.tsx';
import { BackgroundTranscriptionProvider } from '../recording/jobs/background-transcription-provider.tsx';
import { MicModeBannerProvider, MicModeBannerWrapper } from '../recording/mic-mode-banner-provider.tsx';
import { PipelineStateProvider } from '../recording/pipeline-state-provider.tsx';
import { TranscriptionProvider } from '../recording/transcription-provider.tsx';
import { FolderKeywordsDialogHost } from '../sidebar/folder-keywords-dialog.tsx';
import { SidebarProvider } from '../sidebar/sidebar-provider.tsx';
import { AutoSummaryNotices } from '../summary/auto-summary-notices.tsx';
import { useAccountId } from './account-data.ts';
import { MainLayout } from './main-layout.tsx';
import { MediaAccessProvider } from './media-access-provider.tsx';
import { ModelMigration } from './model-migration/model-migration.tsx';
import { ModelProvider } from './model-provider.tsx';
import { NavigationProvider } from './navigation/navigation-provider.tsx';
import { NoteProvider } from './note-provider.tsx';
import { AiQuotaDialogProvider } from './quota/ai-quota-dialog-provider.tsx';
import { RecordingProvider } from './recording-provider.tsx';
import { AppUpdateProvider } from './updates/app-update-provider.tsx';
import { UserProvider } from './user-provider.tsx';
import { webBootstrap } from './web-build.ts';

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
