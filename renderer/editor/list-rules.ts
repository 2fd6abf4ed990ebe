/*
 * Markdown shortcuts for bulleted, numbered and task lists, wrapped so that a marker repeated in
 * an item of its own list is merely deleted.
 */
import { BulletedListRules, OrderedListRules, TaskListRules } from '@platejs/list';
import type { AnyInputRule, InsertTextInputRule, SlateEditor, TRange } from 'platejs';

/** Who writes "- " before every item out of habit means another bullet; by itself the rule would take it away. */
function keepList(rule: AnyInputRule, listStyleType: string): InsertTextInputRule {
  const { apply, ...typed } = rule as InsertTextInputRule;
  return {
    ...typed,
    apply(context, match: unknown) {
      const editor: SlateEditor = context.editor;
      // In a "disc" item a typed "- " goes no further than the deletion below; in a paragraph or a
      // "decimal" item the library's rule runs.
      if (editor.api.block()?.[0].listStyleType !== listStyleType) return apply(context, match as never);
      editor.tf.delete({ at: (match as { range: TRange }).range });
      return true;
    },
  } as InsertTextInputRule;
}

export const LIST_RULES = [
  keepList(BulletedListRules.markdown(), 'disc'),
  keepList(BulletedListRules.markdown({ variant: '*' }), 'disc'),
  keepList(OrderedListRules.markdown(), 'decimal'),
  keepList(TaskListRules.markdown(), 'todo'),
  keepList(TaskListRules.markdown({ checked: true }), 'todo'),
];
