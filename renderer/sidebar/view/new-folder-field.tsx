import { useTranslation } from 'react-i18next';
import { type FolderPlace, useSidebarTreeController } from '../tree-controller.tsx';
import { FolderColorDot } from './folder-color-dot.tsx';
import { InlineInput } from './inline-input.tsx';

/** The row in which a new folder gets its name. */
export function NewFolderField({ parent, level = 0 }: { parent: FolderPlace | null; level?: number }) {
  const { t } = useTranslation('sidebar');
  const { newFolderName, newFolderHue, onNewFolderNameChange, onCancelAddFolder, onCreateFolder } =
    useSidebarTreeController();
  return (
    <div className="flex h-8 items-center gap-1.5 pr-2" style={{ paddingLeft: 25 + level * 14 }}>
      <FolderColorDot hue={newFolderHue} />
      <InlineInput
        value={newFolderName}
        onChange={onNewFolderNameChange}
        placeholder={t('enterFolderName')}
        onCancel={onCancelAddFolder}
        onSubmit={() => onCreateFolder(parent)}
      />
    </div>
  );
}
