import { useEffect, useState } from 'react';
import { keyOfTarget, type ShareTarget } from '../use-share-opener.ts';
import type { Destination } from './use-connection.ts';

const underWay = new Map<string, Promise<unknown>>();

/**
 * Whether a note is on its way to a service, which can take minutes. A dialog that was left and is made anew meanwhile
 * finds it so, and doesn't send the note a second time.
 */
export function useUnderWay(service: Destination, target: ShareTarget) {
  const key = `${service} ${keyOfTarget(target)}`;
  const [isUnderWay, setUnderWay] = useState(underWay.has(key));
  useEffect(() => {
    let isHere = true;
    underWay.get(key)?.finally(() => isHere && setUnderWay(false));
    return () => {
      isHere = false;
    };
  }, [key]);

  const send = async <Answer>(work: () => Promise<Answer>): Promise<Answer> => {
    setUnderWay(true);
    const sending = work().finally(() => underWay.delete(key));
    underWay.set(key, sending);
    try {
      return await sending;
    } finally {
      setUnderWay(false);
    }
  };
  return [isUnderWay, send] as const;
}
