const orders = new Map<string, Intl.Collator>();

/**
 * How names are put in order, by value of their numbers: Week 2 comes before Week 10. Japanese and Chinese readers find
 * names only by rules of their own; all others keep the order that their folders have had from the beginning.
 */
export function nameOrderOf(language: unknown): Intl.Collator {
  const rules = typeof language === 'string' && /^(ja|zh)\b/.test(language) ? language : 'ko';
  let order = orders.get(rules);
  if (!order) {
    order = new Intl.Collator(rules, { numeric: true });
    orders.set(rules, order);
  }
  return order;
}
