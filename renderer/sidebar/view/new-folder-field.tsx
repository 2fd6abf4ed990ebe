/*
 * Draws an indented inline input for a folder's name, beside a dot in the folder's future colour.
 * The text and the hue live in the tree controller, so this row holds no state, and typing,
 * cancelling and submitting all go back there.
 */
import { useTranslation } from 'react-i18next';
import { type FolderPlace, useSidebarTreeController } from '../tree-controller.tsx';
import { FolderColorDot } from './folder-color-dot.tsx';
import { InlineInput } from './inline-input.tsx';
import { indentOf } from './tree-rows.ts';

/** The row in which a new folder gets its name. */
export function NewFolderField({ parent, level = 0 }: { parent: FolderPlace | null; level?: number }) {
  const { t } = useTranslation('sidebar');
  const { newFolderName, newFolderHue, onNewFolderNameChange, onCancelAddFolder, onCreateFolder } =
    useSidebarTreeController();
  // The padding is a fixed 28 pixels plus the indent of the level; submitting passes on `parent`,
  // null included.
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
