import { useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { SidebarTreeNode } from '#renderer/notes/tree-model.ts';
import { useNoteTitleEditingSession } from '../note-actions/use-note-title-editing.ts';
import { InlineInput } from './inline-input.tsx';

/** Stands in a row in place of its title. */
export function RenameField({
  node,
  frame,
  onSave,
  onDone,
  className,
}: {
  node: SidebarTreeNode;
  /** The row. */
  frame: { current: HTMLElement | null };
  /** Gets a name that is new. */
  onSave: (name: string) => Promise<void> | void;
  /** The title may come back. */
  onDone: () => void;
  className?: string;
}) {
  const { t } = useTranslation('sidebar');
  const [text, setText] = useState(node.name);
  const isDone = useRef(false);
  const isGone = useRef(false);
  useNoteTitleEditingSession(node.accountId, node.type === 'note' ? node.originalId : null, true);

  const save = async () => {
    isDone.current = true;
    const name = text.trim();
    if (!name || name === node.name) return;
    await onSave(name);
  };
  const latestSave = useRef(save);
  latestSave.current = save;

  // By key the focus was here until the end: it goes back to the row.
  const returnsFocus = useRef(false);
  useLayoutEffect(
    () => () => {
      isGone.current = true;
      if (returnsFocus.current) frame.current?.focus({ preventScroll: true });
      // Another row is being named in its stead: what was typed here isn't lost.
      if (!isDone.current) void latestSave.current();
    },
    [frame],
  );
  const finish = () => {
    // By now another row may be being named, which isn't to end with this one.
    if (isGone.current) return;
    returnsFocus.current = frame.current?.contains(document.activeElement) ?? false;
    onDone();
  };

  const submit = async () => {
    // Enter saves, and so does the loss of the focus while that is under way.
    if (isDone.current) return;
    await save();
    finish();
  };

  return (
    <InlineInput
      value={text}
      onChange={setText}
      onSubmit={() => void submit()}
      onCancel={() => {
        isDone.current = true;
        finish();
      }}
      placeholder={t('rename')}
      className={className}
    />
  );
}
