import { useEffect } from 'react';
import { isMac } from '#renderer/kit/keyboard-shortcut.tsx';
import { isEditableTarget } from '../keyboard/editable-target.ts';
import { useNavigation } from './navigation-provider.tsx';

const BACK_BUTTON = 3;
const FORWARD_BUTTON = 4;

/** A dialog or menu has to be left first: one of the page would go with it, and with all that was typed there. */
const isPageCovered = () => document.body.style.pointerEvents === 'none';

/** Back and forward by the keys and mouse buttons that browsers and file managers use. */
export function useNavigationInputs(): void {
  const { goBack, goForward } = useNavigation();
  useEffect(() => {
    const act = (event: Event, action: (() => void) | undefined) => {
      if (!action) return;
      event.preventDefault();
      if (!isPageCovered()) action();
    };
    const press = (event: KeyboardEvent) => {
      if (isEditableTarget(event.target)) return;
      const { key, metaKey, ctrlKey, altKey } = event;
      if (isMac()) {
        if (metaKey && !ctrlKey && !altKey) act(event, { '[': goBack, ']': goForward }[key]);
      } else if (altKey && !metaKey && !ctrlKey) {
        act(event, { ArrowLeft: goBack, ArrowRight: goForward }[key]);
      }
    };
    const release = (event: MouseEvent) =>
      act(event, { [BACK_BUTTON]: goBack, [FORWARD_BUTTON]: goForward }[event.button]);
    window.addEventListener('keydown', press);
    window.addEventListener('mouseup', release);
    return () => {
      window.removeEventListener('keydown', press);
      window.removeEventListener('mouseup', release);
    };
  }, [goBack, goForward]);
}
