import { useEffect, useState } from 'react';

/** How long a button says that its text was copied. */
const COPIED_MS = 2000;

export function useCopied(): [isCopied: boolean, tellCopied: () => void] {
  const [isCopied, setCopied] = useState(false);
  useEffect(() => {
    if (!isCopied) return;
    const timer = setTimeout(() => setCopied(false), COPIED_MS);
    return () => clearTimeout(timer);
  }, [isCopied]);
  return [isCopied, () => setCopied(true)];
}
