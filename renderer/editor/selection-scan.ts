/**
 * React notes the selection before each of its updates. In an editable element it walks through every node of the
 * document for that, which in a long note costs more than drawing the typed letter. It does so only where the
 * element calls itself editable; the editor keeps the selection itself, so the element keeps that to itself.
 */
export function skipSelectionScan(editable: HTMLElement): () => void {
  Object.defineProperty(editable, 'contentEditable', {
    configurable: true,
    get: () => 'inherit',
    set: () => {},
  });
  return () => {
    Reflect.deleteProperty(editable, 'contentEditable');
  };
}
