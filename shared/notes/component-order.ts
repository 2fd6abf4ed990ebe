/** The order in which every screen, and everything that picks one component of a kind, takes a note's components. */
export interface OrderedComponent {
  id?: string | null;
  component_type?: string | null;
  title?: string | null;
  display_order?: number | null;
}

export function compareNoteComponentsForDisplay(a: OrderedComponent, b: OrderedComponent): number {
  return (
    (a.display_order ?? Number.MAX_SAFE_INTEGER) - (b.display_order ?? Number.MAX_SAFE_INTEGER) ||
    compareTexts(a.component_type, b.component_type) ||
    compareTexts(a.title, b.title) ||
    compareTexts(a.id, b.id)
  );
}

/** By code units: a locale's order would differ between devices. */
function compareTexts(a: string | null | undefined, b: string | null | undefined): number {
  const [left, right] = [a ?? '', b ?? ''];
  if (left === right) return 0;
  return left < right ? -1 : 1;
}

export function sortNoteComponentsForDisplay<Component extends OrderedComponent>(
  components: readonly Component[],
): Component[] {
  return [...components].sort(compareNoteComponentsForDisplay);
}

export function findDisplayComponentByType<Component extends OrderedComponent>(
  components: readonly Component[],
  type: string,
): Component | undefined {
  let first: Component | undefined;
  for (const component of components) {
    if (component.component_type !== type) continue;
    if (!first || compareNoteComponentsForDisplay(component, first) < 0) first = component;
  }
  return first;
}
