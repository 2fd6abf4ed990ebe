/**
 * Tells those who don't see the window what has changed in it. It is there before its text: screen readers may pass over what
 * comes together with its element.
 */
export function News({ children }: { children: string }) {
  return (
    <p role="status" className="sr-only">
      {children}
    </p>
  );
}
