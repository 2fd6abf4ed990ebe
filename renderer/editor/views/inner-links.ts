import { createContext } from 'react';

/**
 * For a text that leads to others of its kind by names instead of addresses, as pages of the wiki do: answers what opens
 * the text that is meant, or nothing for an address of the web.
 */
export const InnerLinksContext = createContext<(address: unknown) => (() => void) | undefined>(
  () => undefined,
);
