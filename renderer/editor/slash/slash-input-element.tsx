/*
 * Draws the command menu that opens in the text: a search field and the groups of commands from
 * slash-items.ts. The outer component lays out the groups and hands each command to SlashMenuItem,
 * which makes a combobox row of it with icon, label and shortcut. Choosing a row runs the
 * command's own action with the editor, so what a command does is decided in the list and not
 * here. Field and rows sit in a non-editable span, with the element's own children rendered behind
 * it.
 */
import { ElementProvider, useEditorRef } from 'platejs/react';
import { useTranslation } from 'react-i18next';
import type { ElementViewProps } from '../views/element-view.ts';
import {
  InlineComboboxContent,
  InlineComboboxEmpty,
  InlineComboboxGroup,
  InlineComboboxGroupLabel,
  InlineComboboxItem,
} from './combobox-list.tsx';
import { InlineCombobox, InlineComboboxInput } from './inline-combobox.tsx';
import { groups, type SlashItem } from './slash-items.ts';

/** The "/" menu: commands that put something into the note at the caret. */
export function GfmSlashInputElement({ element, attributes, children }: ElementViewProps) {
  return (
    <span {...attributes}>
      <span contentEditable={false}>
        {/* The search field's hooks find their node through this. */}
        <ElementProvider
          element={element as never}
          entry={[element as never, []]}
          path={[]}
          scope="slash_input"
        >
          <InlineCombobox element={element as never} trigger="/">
            <span className="relative inline-flex min-h-[1lh] items-baseline rounded-sm bg-muted px-1">
              <InlineComboboxInput />
              <InlineComboboxContent>
                <InlineComboboxEmpty>No results</InlineComboboxEmpty>
                {groups.map(({ group, items }) => (
                  <InlineComboboxGroup key={group} label={group}>
                    <InlineComboboxGroupLabel>{group}</InlineComboboxGroupLabel>
                    {items.map((item) => (
                      <SlashMenuItem group={group} item={item} key={item.value} />
                    ))}
                  </InlineComboboxGroup>
                ))}
              </InlineComboboxContent>
            </span>
          </InlineCombobox>
        </ElementProvider>
      </span>
      {children}
    </span>
  );
}

function SlashMenuItem({ group, item }: { group: string; item: SlashItem }) {
  const editor = useEditorRef();
  const { t } = useTranslation('transcript');
  const { icon: Icon, value, keywords, focusEditor, shortcut } = item;
  // A translation key wins over a fixed label, and the bare value is the last resort: the
  // timestamp command has only a key and gets the translated text, "Image" comes from its label.
  const label = item.labelKey ? t(item.labelKey) : (item.label ?? value);
  // Only a plain false from isPossible disables the row; a command without that method gives
  // undefined here and stays enabled.
  return (
    <InlineComboboxItem
      disabled={item.isPossible?.() === false}
      focusEditor={focusEditor}
      group={group}
      keywords={keywords}
      label={label}
      onClick={() => item.action(editor, value)}
      value={value}
    >
      <Icon aria-hidden className="size-4 text-muted-foreground" />
      <span className="flex-1">{label}</span>
      {shortcut && <span className="text-xs text-muted-foreground tabular-nums">{shortcut}</span>}
    </InlineComboboxItem>
  );
}
