import { createContext, type ReactNode, type RefObject, useContext, useRef } from 'react';

/** Lets the keyboard move between a note's title and its body. */
export interface NoteKeyboardNavigation {
  titleRef: RefObject<HTMLTextAreaElement | HTMLInputElement | null>;
  /** Puts the caret at the start of the body, behind what was typed for it; absent while it can't be written in. */
  focusBodyRef: RefObject<((typed?: string) => void) | null>;
}

const NavigationContext = createContext<NoteKeyboardNavigation | undefined>(undefined);

export function NoteKeyboardNavigationProvider({
  enabled,
  children,
}: {
  enabled: boolean;
  children: ReactNode;
}) {
  const titleRef = useRef<HTMLTextAreaElement | HTMLInputElement | null>(null);
  const focusBodyRef = useRef<((typed?: string) => void) | null>(null);
  const navigation = useRef<NoteKeyboardNavigation>({ titleRef, focusBodyRef });
  return <NavigationContext value={enabled ? navigation.current : undefined}>{children}</NavigationContext>;
}

export function useNoteKeyboardNavigation(): NoteKeyboardNavigation | undefined {
  return useContext(NavigationContext);
}

/** Of several texts under one title, the one that is on screen is its body. */
export function NoteBodyScope({ isShown, children }: { isShown: boolean; children: ReactNode }) {
  const navigation = useNoteKeyboardNavigation();
  return <NavigationContext value={isShown ? navigation : undefined}>{children}</NavigationContext>;
}
