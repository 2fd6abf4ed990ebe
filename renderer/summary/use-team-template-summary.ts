import { useQuery } from '@tanstack/react-query';
import { useContext, useState } from 'react';
import { workspacesRead } from '#renderer/accounts/workspaces/workspaces-read.ts';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { useNote } from '#renderer/notes/note-provider.tsx';
import { SidebarContext } from '#renderer/notes/sidebar-provider.tsx';
import { resolveWorkspaceSummarySettings } from '#shared/notes/team-summary-settings.ts';

/** How a workspace wants its summaries, as it is stored; null while nobody knows. */
export function useWorkspaceSummarySettings(workspaceId: string | null): string | null {
  const { data } = useQuery({ ...workspacesRead(useAccountId()), enabled: workspaceId !== null });
  return data?.find(({ id }) => id === workspaceId)?.summary_settings ?? null;
}

/** The summary templates of the team space that the open note is in. */
export function useTeamTemplateSummary() {
  const spaceId = useNote().selectedNote?.channel_id ?? null;
  const trees = useContext(SidebarContext)?.teamspaceTrees ?? [];
  const space = trees.find((tree) => tree.space.id === spaceId)?.space;
  const raw = useWorkspaceSummarySettings(space?.workspace_id ?? null);
  const settings = resolveWorkspaceSummarySettings(null, raw);

  // A choice counts in the space that it was made in; null is the usual summary.
  const [choice, setChoice] = useState<{ spaceId: string | null; templateId: string | null }>();
  const chosen = choice?.spaceId === spaceId ? choice.templateId : settings.defaultTemplateId;
  return {
    spaceId,
    settings,
    activeTemplate: settings.templates.find(({ id }) => id === chosen),
    selectTemplate: (templateId: string | null) => setChoice({ spaceId, templateId }),
  };
}
