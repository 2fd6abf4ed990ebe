import { type ReactNode, useEffect } from 'react';
import { api } from '#bridge/client/window.ts';
import { showToast, Toast } from '#renderer/kit/toast.tsx';
import { TooltipProvider } from '#renderer/kit/tooltip.tsx';
import { SidebarProvider } from '../sidebar/sidebar-provider.tsx';
import { useAccountId } from './account-data.ts';
import { MainLayout } from './main-layout.tsx';
import { MediaAccessProvider } from './media-access-provider.tsx';
import { ModelProvider } from './model-provider.tsx';
import { NavigationProvider } from './navigation/navigation-provider.tsx';
import { NoteProvider } from './note-provider.tsx';
import { RecordingProvider } from './recording-provider.tsx';
import { UserProvider, useUser } from './user-provider.tsx';

/** The notes of the account whose screen is shown; without one, those of the device itself. */
function AppSidebarProvider({ children }: { children: ReactNode }) {
  const screenAccount = useAccountId();
  const { user } = useUser();
  const accountId = screenAccount === undefined ? (user?.id ?? null) : screenAccount;
  return <SidebarProvider accountId={accountId}>{children}</SidebarProvider>;
}

/** Each provider may use those around it. */
export function MainWindow() {
  useEffect(() => api.app.onNotice((text) => showToast(text, { duration: 8000 })), []);
  return (
    <TooltipProvider delayDuration={500}>
      <UserProvider>
        <ModelProvider>
          <RecordingProvider>
            <NavigationProvider>
              <AppSidebarProvider>
                <NoteProvider>
                  <MediaAccessProvider>
                    <MainLayout />
                  </MediaAccessProvider>
                </NoteProvider>
              </AppSidebarProvider>
            </NavigationProvider>
          </RecordingProvider>
        </ModelProvider>
      </UserProvider>
      <Toast />
    </TooltipProvider>
  );
}
