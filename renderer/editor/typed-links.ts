import { LinkRules } from '@platejs/link';
import type { AnyInputRule, SlateEditor, TRange } from 'platejs';

interface TypedAddress {
  range: TRange;
  url: string;
}

const SENTENCE_END = /(?<![.,;:!?'"])[.,;:!?'"]+$/;

/** The full stop after an address ends the sentence, not the address; neither does a bracket that it never opened. */
function addressEnd(url: string): number {
  const end = url.replace(SENTENCE_END, '');
  return end.endsWith(')') && !end.includes('(') ? addressEnd(end.slice(0, -1)) : end.length;
}

function linkAddressOnly(rule: AnyInputRule): AnyInputRule {
  const { apply } = rule as { apply(context: { editor: SlateEditor }, match: TypedAddress): unknown };
  return {
    ...rule,
    apply(context: { editor: SlateEditor }, match: TypedAddress) {
      const { editor } = context;
      const { range, url } = match;
      const end = addressEnd(url);
      const focus = end < url.length && editor.api.before(range.focus, { distance: url.length - end });
      if (!focus) return apply(context, match);
      const link = { type: 'a', url: url.slice(0, end), children: [] };
      editor.tf.wrapNodes(link, { at: { anchor: range.anchor, focus }, split: true });
      // The key that ended the address still does what it does.
      return false;
    },
  } as AnyInputRule;
}

/** What nobody takes for the name of a file or for the end of a sentence. */
const MEANT_AS_ADDRESS = /^(?:[a-z][a-z\d+.-]*:|www\.)\S/i;

/** Others become one in the link's own field, where the user asks for it. */
function linkOnlyWhatIsMeant(rule: AnyInputRule): AnyInputRule {
  const { resolve } = rule as { resolve(context: { text?: string }): unknown };
  return {
    ...rule,
    resolve: (context: { text?: string }) =>
      MEANT_AS_ADDRESS.test(context.text ?? '') ? resolve(context) : undefined,
  } as AnyInputRule;
}

/** Where a typed "www.example.org" leads. */
export const hrefOfTyped = (text: string) => (/^www\.\S/i.test(text) ? `https://${text}` : text);

export const LINK_RULES = [
  LinkRules.markdown(),
  linkAddressOnly(LinkRules.autolink({ variant: 'space' })),
  linkAddressOnly(LinkRules.autolink({ variant: 'break' })),
  linkOnlyWhatIsMeant(LinkRules.autolink({ variant: 'paste' })),
];
