/*
 * Asks for a name and makes the folder through the data API of the sidebar's current account, then
 * reads the tree again so that the new folder shows up.
 */
import { useTranslation } from 'react-i18next';
import { teamspaceErrorToast } from '#renderer/accounts/teamspace-errors.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { NameDialog } from '#renderer/kit/name-dialog.tsx';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';

/** Makes a folder at the top level of the account's own notes. */
export function AddFolderDialog({ open, onClose }: { open: boolean; onClose: () => void }) {
  const { t } = useTranslation('sidebar');
  const lookup = useTextLookup('sidebar');
  const { accountId, refreshTreeData } = useSidebar();
  // Its answer tells `NameDialog` how the submit went: true once both calls have resolved, false
  // when either was rejected. The rejection ends here as a toast.
  const create = async (name: string) => {
    try {
      await getAccountDataApi(accountId).folders.create({ name, color_hue: null, channel_id: null });
      // Awaited after the creation, since a tree read earlier could still lack the folder.
      await refreshTreeData();
      return true;
    } catch (error) {
      teamspaceErrorToast(lookup, error);
      return false;
    }
  };
  return (
    <NameDialog
      open={open}
      onClose={onClose}
      title={t('addFolder')}
      label={t('enterFolderName')}
      onSubmit={create}
    />
  );
}
