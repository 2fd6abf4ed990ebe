import { ElementProvider, useEditorRef } from 'platejs/react';
import { useTranslation } from 'react-i18next';
import type { ElementViewProps } from '../views/element-view.ts';
import { type ComboboxItem, InlineCombobox } from './inline-combobox.tsx';
import { groups } from './slash-items.ts';

/** The "/" menu: commands that put something into the note at the caret. */
export function GfmSlashInputElement({ element, attributes, children }: ElementViewProps) {
  const editor = useEditorRef();
  const { t } = useTranslation('transcript');
  const items = groups.flatMap(({ group, items: members }) =>
    members.map((item): ComboboxItem => {
      const label = item.labelKey ? t(item.labelKey) : (item.label ?? item.value);
      const Icon = item.icon;
      return {
        value: item.value,
        label,
        group,
        keywords: item.keywords,
        focusEditor: item.focusEditor,
        onClick: () => item.action(editor, item.value),
        content: (
          <>
            <Icon aria-hidden className="size-4 text-muted-foreground" />
            <span className="flex-1">{label}</span>
            {item.shortcut && (
              <span className="text-xs text-muted-foreground tabular-nums">{item.shortcut}</span>
            )}
          </>
        ),
      };
    }),
  );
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
          <InlineCombobox element={element as never} items={items} trigger="/" />
        </ElementProvider>
      </span>
      {children}
    </span>
  );
}
