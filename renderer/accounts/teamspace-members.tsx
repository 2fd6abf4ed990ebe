import { useTranslation } from 'react-i18next';
import { Badge } from '#renderer/kit/badge.tsx';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '#renderer/kit/dialog.tsx';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import type { Teamspace } from '#shared/notes/folder.ts';

export function isTeamspaceOwner(space: Teamspace, userId: string | null | undefined): boolean {
  return space.members.some((member) => member.user_id === userId && member.role === 'owner');
}

/** Who can see the notes of a team space. */
export function TeamspaceMembersDialog({
  spaceId,
  open,
  onOpenChange,
}: {
  spaceId: string;
  open: boolean;
  onOpenChange: (open: boolean) => void;
}) {
  const { t } = useTranslation('sidebar');
  const { teamspaceTrees } = useSidebar();
  const members = teamspaceTrees.find(({ space }) => space.id === spaceId)?.space.members;
  return (
    <Dialog open={open && members !== undefined} onOpenChange={onOpenChange}>
      <DialogContent className="max-w-[420px]">
        <DialogHeader>
          <DialogTitle>{t('teamspaceMembers')}</DialogTitle>
          <DialogDescription>
            {t('teamspaceMembersDescription', { count: members?.length ?? 0 })}
          </DialogDescription>
        </DialogHeader>
        <ul className="grid gap-2 text-sm">
          {members?.map(({ id, display_name, email, role }) => (
            <li key={id} className="flex items-center gap-2">
              <span className="min-w-0 flex-1 truncate">{display_name || email}</span>
              {role === 'owner' && <Badge variant="outline">{t('teamspaceOwnerBadge')}</Badge>}
            </li>
          ))}
        </ul>
      </DialogContent>
    </Dialog>
  );
}
