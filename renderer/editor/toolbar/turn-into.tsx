/*
 * Offers a menu that names the kind of the selected blocks and turns them into another. The
 * current kind is worked out from the selection by the helpers for block types, and a choice goes
 * back to them as the same kind of name. The list of items ties each name to its icon and label,
 * and serves both the button's text and the menu's entries.
 */
import {
  Check,
  Code,
  Heading1,
  Heading2,
  Heading3,
  Heading4,
  List,
  ListOrdered,
  type LucideIcon,
  Pilcrow,
  Quote,
  Square,
} from 'lucide-react';
import { useEditorRef, useEditorSelector } from 'platejs/react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
} from '#renderer/kit/dropdown-menu.tsx';
import { getBlockType, selectedBlocks, setBlockType } from './block-types.ts';
import { ToolbarButton } from './toolbar.tsx';
import { ToolbarMenuGroup } from './toolbar-menu-group.tsx';

interface TurnIntoItem {
  icon: LucideIcon;
  labelKey: `editorToolbar.${string}`;
  /**
   * A name as getBlockType returns it and setBlockType takes it. For lists that is the style, such
   * as "disc", and not the type of the block.
   */
  value: string;
}

/**
 * Kept apart from the list because it is also what the button falls back to.
 */
const PARAGRAPH: TurnIntoItem = { icon: Pilcrow, labelKey: 'editorToolbar.paragraph', value: 'p' };

export const gfmTurnIntoItems: readonly TurnIntoItem[] = [
  PARAGRAPH,
  { icon: Heading1, labelKey: 'editorToolbar.heading1', value: 'h1' },
  { icon: Heading2, labelKey: 'editorToolbar.heading2', value: 'h2' },
  { icon: Heading3, labelKey: 'editorToolbar.heading3', value: 'h3' },
  { icon: Heading4, labelKey: 'editorToolbar.heading4', value: 'h4' },
  { icon: List, labelKey: 'editorToolbar.bulletedList', value: 'disc' },
  { icon: ListOrdered, labelKey: 'editorToolbar.numberedList', value: 'decimal' },
  { icon: Square, labelKey: 'editorToolbar.todoList', value: 'todo' },
  { icon: Code, labelKey: 'editorToolbar.codeBlock', value: 'code_block' },
  { icon: Quote, labelKey: 'editorToolbar.blockquote', value: 'blockquote' },
];

/** The kind that all selected blocks share; nothing when they differ. */
function useSelectedBlockType(): string | undefined {
  return useEditorSelector((editor) => {
    // Two paragraphs in a quote both count as "blockquote" and leave one entry; a heading "h1"
    // next to a "p" leaves two, and so no common kind.
    const types = new Set(selectedBlocks(editor).map((entry) => getBlockType(editor, entry)));
    // Nothing is selected, or only blocks without text of their own such as pictures, which
    // selectedBlocks leaves out.
    if (types.size === 0) return 'p';
    return types.size === 1 ? [...types][0] : undefined;
  }, []);
}

export function GfmTurnIntoToolbarButton() {
  const { t } = useTranslation('memo');
  const editor = useEditorRef();
  // Held here rather than inside the menu, because the button also shows it as its pressed state.
  const [isOpen, setIsOpen] = useState(false);
  const value = useSelectedBlockType();
  // Mixed kinds, and a kind missing from the list, are labelled as a paragraph. The menu compares
  // with the value itself, so in those cases it still ticks no entry.
  const shown = gfmTurnIntoItems.find((item) => item.value === value) ?? PARAGRAPH;
  // The cast to one known key only satisfies the type of the translation function; the lookup uses
  // the item's real key.
  const shownLabel = t(shown.labelKey as 'editorToolbar.paragraph');
  return (
    <DropdownMenu modal={false} onOpenChange={setIsOpen} open={isOpen}>
      <DropdownMenuTrigger asChild>
        <ToolbarButton
          aria-label={`${t('editorToolbar.turnInto')}: ${shownLabel}`}
          className="min-w-[125px]"
          isDropdown
          pressed={isOpen}
          tooltip={t('editorToolbar.turnInto')}
        >
          {shownLabel}
        </ToolbarButton>
      </DropdownMenuTrigger>
      <DropdownMenuContent
        align="start"
        className="ignore-click-outside/toolbar"
        onCloseAutoFocus={(event) => {
          // On closing, the menu would give the focus back to its button. Preventing that first
          // lets the editor take it, so typing goes on in the changed block.
          event.preventDefault();
          editor.tf.focus();
        }}
      >
        <ToolbarMenuGroup
          label={t('editorToolbar.turnInto')}
          onValueChange={(type) => setBlockType(editor, type)}
          value={value ?? ''}
        >
          {gfmTurnIntoItems.map(({ icon: Icon, labelKey, value: type }) => (
            <DropdownMenuRadioItem
              className="min-w-[180px] pl-2 [&>span.absolute]:hidden"
              key={type}
              value={type}
            >
              <Icon aria-hidden className="size-4 text-muted-foreground" />
              <span className="flex-1">{t(labelKey as 'editorToolbar.paragraph')}</span>
              {type === value && <Check aria-hidden />}
            </DropdownMenuRadioItem>
          ))}
        </ToolbarMenuGroup>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
