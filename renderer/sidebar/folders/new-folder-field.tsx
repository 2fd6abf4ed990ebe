/*
 * Shows a colour dot and a text input for a folder that does not exist yet. The draft name and hue
 * live in the tree controller, so typing, cancelling and submitting all go through it, and the row
 * must be rendered below its provider.
 */
import { useTranslation } from 'react-i18next';
import { InlineInput } from '../rows/inline-input.tsx';
import { type FolderPlace, useSidebarTreeController } from '../tree/tree-controller.tsx';
import { indentOf } from '../tree/tree-rows.ts';
import { FolderColorDot } from './folder-color-dot.tsx';

/** The row in which a new folder gets its name. */
export function NewFolderField({ parent, level = 0 }: { parent: FolderPlace | null; level?: number }) {
  const { t } = useTranslation('sidebar');
  const { newFolderName, newFolderHue, onNewFolderNameChange, onCancelAddFolder, onCreateFolder } =
    useSidebarTreeController();
  // The indent of the level is added to a fixed 28 pixels.
  return (
    <div className="flex h-7 items-center gap-1 pr-1" style={{ paddingLeft: 28 + indentOf(level) }}>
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
