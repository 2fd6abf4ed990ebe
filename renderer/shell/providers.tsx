import type { ComponentType, ReactNode } from 'react';
import { AppAccountNavigation } from '#renderer/accounts/app-account-navigation.tsx';
import { AiQuotaDialogProvider } from '#renderer/accounts/quota/ai-quota-dialog-provider.tsx';
import { WorkspaceNavigationProvider } from '#renderer/accounts/workspaces/workspace-navigation-provider.tsx';
import { NavigationProvider } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { UserProvider } from '#renderer/foundation/user-provider.tsx';
import { ModelProvider } from '#renderer/models/model-provider.tsx';
import { NoteProvider } from '#renderer/notes/note-provider.tsx';
import { SidebarProvider } from '#renderer/notes/sidebar-provider.tsx';
import { BackgroundTranscriptionProvider } from '#renderer/recording/jobs/background-transcription-provider.tsx';
import { MicModeBannerProvider } from '#renderer/recording/mic-mode-banner-provider.tsx';
import { RecordingProvider } from '#renderer/recording/recording-provider.tsx';
import { TranscriptionProvider } from '#renderer/recording/transcription-provider.tsx';
import { AppUpdateProvider } from '#renderer/updates/app-update-provider.tsx';
import { MediaAccessProvider } from './media-access-provider.tsx';

type Provider = ComponentType<{ children: ReactNode }>;

/**
 * What the screens of the main window share, from the outermost to the innermost: each provider may use those above it.
 * A room that holds something for other rooms adds its provider here, right below the last one that it needs.
 *
 * These live as long as the window. What they hold outlives a change of account.
 */
export const WINDOW_PROVIDERS: readonly Provider[] = [
  UserProvider,
  ModelProvider,
  RecordingProvider,
  MicModeBannerProvider,
  TranscriptionProvider,
  NavigationProvider,
  AppUpdateProvider,
  AiQuotaDialogProvider,
];

/** And these begin anew with each account whose screen is shown. The first of them says which one that is. */
export const ACCOUNT_PROVIDERS: readonly Provider[] = [
  AppAccountNavigation,
  AppSidebarProvider,
  NoteProvider,
  WorkspaceNavigationProvider,
  MediaAccessProvider,
  BackgroundTranscriptionProvider,
];

export function Providers({ of, children }: { of: readonly Provider[]; children: ReactNode }) {
  let content = children;
  for (const Provider of of.toReversed()) content = <Provider>{content}</Provider>;
  return content;
}

/** The notes of the account whose screen is shown. */
function AppSidebarProvider({ children }: { children: ReactNode }) {
  return <SidebarProvider accountId={useAccountId()}>{children}</SidebarProvider>;
}
