/*
 * Turns typed dollar signs into formulas: one closing an expression makes an inline formula, two
 * alone in a paragraph make a block. Both rules act before the last dollar sign is inserted.
 */
import { createRuleFactory, type InsertTextInputRule, type TRange } from 'platejs';
import { openFieldEarly } from './early-field.tsx';

interface TypedFormula {
  range: TRange;
  texExpression: string;
}

/** "$x^2$", but neither a price range ("$5-$10") nor a path of shell variables. */
const FORMULA_BEFORE_CARET = /(?:^|[\s([])\$([^\s$`](?:[^$`]*[\w)}\]'!])?)$/;

const formulaRule: InsertTextInputRule<TypedFormula> = {
  target: 'insertText',
  trigger: '$',
  resolve: ({ editor, options, getBlockTextBeforeSelection }) => {
    const { selection } = editor;
    // Text inserted at a given place, or over a selection, is not typing at a caret.
    if (options?.at || !selection || !editor.api.isCollapsed()) return undefined;
    // For "$x^2" before the caret the expression is "x^2". Its length of 3 plus 1 for the opening
    // dollar sign gives a range of 4 characters.
    const texExpression = FORMULA_BEFORE_CARET.exec(getBlockTextBeforeSelection())?.[1];
    const start =
      texExpression &&
      editor.api.before(selection, { distance: texExpression.length + 1, unit: 'character' });
    return start ? { range: { anchor: start, focus: selection.anchor }, texExpression } : undefined;
  },
  apply: ({ editor }, { range, texExpression }) => {
    // Deleting first leaves the caret where the source began, and the formula goes in there. The
    // empty text after it gives the caret a place to continue.
    editor.tf.delete({ at: range });
    editor.tf.insertNodes(
      [{ type: 'inline_equation', texExpression, children: [{ text: '' }] }, { text: '' }],
      { select: true },
    );
    return true;
  },
};

/** Two dollar signs alone in a paragraph: a formula on its own, whose source opens. */
const blockRule = createRuleFactory({
  type: 'blockStart',
  trigger: '$',
  match: '$',
  apply: ({ editor }, match) => {
    const path = editor.api.block()?.[1];
    // With text after the caret the block is no lone formula, so false leaves the dollar sign to
    // be typed as usual.
    if (!path || !editor.api.isEnd(editor.selection?.focus, path)) return false;
    editor.tf.delete({ at: match.range });
    editor.tf.setNodes({ type: 'equation', texExpression: '' }, { at: path });
    openFieldEarly(editor, 'lines');
    return true;
  },
});

export const FORMULA_RULES = { equation: [blockRule()], inline_equation: [formulaRule] };
