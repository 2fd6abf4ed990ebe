import { createContext, useContext, useState } from 'react';

/**
 * What the user has opened or closed in a message, by names of its parts. A long chat draws only the messages in sight: one
 * that comes back is as it was left.
 */
export const MessageChoices = createContext<Map<string, boolean> | undefined>(undefined);

/** Undefined until the user has chosen. Without a name, or outside a chat, it lasts as long as the part itself. */
export function useChoice(name: string | undefined): [boolean | undefined, (chosen: boolean) => void] {
  const choices = useContext(MessageChoices);
  const [chosen, setChosen] = useState(() => (name === undefined ? undefined : choices?.get(name)));
  return [
    chosen,
    (next) => {
      setChosen(next);
      if (name !== undefined) choices?.set(name, next);
    },
  ];
}
