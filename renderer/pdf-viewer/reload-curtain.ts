/** Pages that take longer than this to come show what there is of them. */
const LONGEST_MS = 2000;

/**
 * Keeps showing the pages on screen while their document is opened again: without it they would go blank for a moment
 * after each save. Answers what takes it away.
 */
export function drawCurtain(container: HTMLElement): () => void {
  const view = container.getBoundingClientRect();
  const curtain = document.createElement('div');
  curtain.className = 'orvo-pdf-curtain';
  curtain.inert = true;
  for (const page of container.querySelectorAll<HTMLElement>('.page')) {
    const box = page.getBoundingClientRect();
    if (box.bottom < view.top || box.top > view.bottom) continue;
    const copy = page.cloneNode(true) as HTMLElement;
    const canvases = copy.querySelectorAll('canvas');
    for (const [index, canvas] of page.querySelectorAll('canvas').entries()) {
      if (canvas.width > 0) canvases[index]?.getContext('2d')?.drawImage(canvas, 0, 0);
    }
    copy.style.position = 'absolute';
    copy.style.margin = '0';
    copy.style.left = `${box.left - view.left}px`;
    copy.style.top = `${box.top - view.top}px`;
    curtain.append(copy);
  }
  container.after(curtain);
  const timer = setTimeout(() => curtain.remove(), LONGEST_MS);
  return () => {
    clearTimeout(timer);
    curtain.remove();
  };
}
