import { createContext, useContext } from 'react';

export interface ComboboxItem {
  value: string;
  label?: string;
  group?: string;
  keywords?: readonly string[];
  /** Stays in the list, but can't be chosen now. */
  disabled?: boolean;
  focusEditor?: boolean;
  onClick?(): void;
}

export interface ComboboxState {
  listId: string;
  /** What is typed; the list follows it when there is time. */
  search: string;
  /** The items that the list shows, in their order. */
  shown: readonly ComboboxItem[];
  active: ComboboxItem | undefined;
  setActive(item: ComboboxItem): void;
  choose(item: ComboboxItem): void;
  /** Called by each item when it comes, and what that answers when it goes. */
  addItem(item: ComboboxItem): () => void;
}

export const ComboboxContext = createContext<ComboboxState | undefined>(undefined);

export function useCombobox(): ComboboxState {
  const state = useContext(ComboboxContext);
  if (!state) throw new Error('This part of a menu stands outside of any InlineCombobox');
  return state;
}
