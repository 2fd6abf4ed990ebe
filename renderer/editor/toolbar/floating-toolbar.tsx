/*
 * Draws a toolbar over selected text and supplies the buttons that fill it. The floating hooks
 * decide from focus and selection whether it shows; it gives way while the link panel is open and
 * after Escape in the text. The buttons read the editor through selectors, so their state follows
 * the caret, and they act on the editor's own selection. That selection has to outlast a click,
 * which is why the mark, link and indent buttons share one mousedown handler that leaves the focus
 * in the text.
 */
import { flip, offset, shift, useFloatingToolbar, useFloatingToolbarState } from '@platejs/floating';
import { indent, outdent } from '@platejs/indent';
import { LinkPlugin, triggerFloatingLink } from '@platejs/link/react';
import {
  Bold,
  Code,
  Highlighter,
  IndentDecrease,
  IndentIncrease,
  Italic,
  Link,
  type LucideIcon,
  SpellCheck2,
  Strikethrough,
  Underline,
} from 'lucide-react';
import {
  useEditorReadOnly,
  useEditorRef,
  useEditorSelector,
  useEventEditorValue,
  usePluginOption,
} from 'platejs/react';
import { Toolbar } from 'radix-ui';
import { type MouseEvent, type ReactNode, useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { cn } from '#renderer/kit/class-names.ts';
import { shortcutLabel } from '#renderer/kit/keyboard-shortcut.tsx';
import { FLOATING_SURFACE } from '#renderer/kit/overlay-styles.ts';
import { toolbarKeys } from './reach-toolbar.ts';
import { ToolbarButton, ToolbarGroup } from './toolbar.tsx';
import { GfmTurnIntoToolbarButton } from './turn-into.tsx';

/**
 * Used three times in pixels: the gap between selection and toolbar, and the distance from the
 * window's edge at which the toolbar flips to another side or is shifted back in.
 */
const WINDOW_MARGIN = 12;

/** Opens over selected text. */
export function FloatingToolbar({ children }: { children: ReactNode }) {
  const { t } = useTranslation('memo');
  const editor = useEditorRef();
  const focusedEditorId = useEventEditorValue('focus');
  // The mode is empty while no link panel is open, so any mode, insert or edit, hides this toolbar
  // and the two never lie over each other.
  const isLinkOpen = Boolean(usePluginOption(LinkPlugin, 'mode'));
  const state = useFloatingToolbarState({
    editorId: editor.id,
    focusedEditorId,
    hideToolbar: isLinkOpen,
    floatingOptions: {
      placement: 'top',
      middleware: [
        offset(WINDOW_MARGIN),
        flip({
          padding: WINDOW_MARGIN,
          fallbackPlacements: ['top-start', 'top-end', 'bottom-start', 'bottom-end'],
        }),
        shift({ padding: WINDOW_MARGIN }),
      ],
    },
  });
  const { setOpen, setWaitForCollapsedSelection } = state;
  // Who leaves the text by keys passes Escape first, and would come into the toolbar instead.
  useEffect(() => {
    const hide = ({ key, target }: KeyboardEvent) => {
      // Only a key pressed in the text itself counts. In a toolbar button or a field the target is
      // another element, and Escape keeps the meaning it has there.
      if (key !== 'Escape' || target !== editor.api.toDOMNode(editor)) return;
      // Closing alone would not last, because the selection is still expanded and would open the
      // toolbar again. This holds it shut until the selection has collapsed once.
      setWaitForCollapsedSelection(true);
      setOpen(false);
    };
    // Capturing at the document comes before the handlers further down, so none of them can stop
    // the event first.
    document.addEventListener('keydown', hide, { capture: true });
    // The removal must name the capture phase as well; otherwise it matches no listener and the
    // old one stays.
    return () => document.removeEventListener('keydown', hide, { capture: true });
  }, [editor, setOpen, setWaitForCollapsedSelection]);
  const { clickOutsideRef, hidden, props, ref } = useFloatingToolbar(state);
  // Leaves only after all hooks have run, since React needs the same hooks in each render. The
  // Escape listener therefore stays in place while the toolbar is hidden.
  if (hidden) return null;
  return (
    <div ref={clickOutsideRef}>
      <Toolbar.Root
        {...toolbarKeys(editor)}
        aria-label={t('editorToolbar.name')}
        className={cn(
          'absolute z-50 flex max-w-[80vw] items-center overflow-x-auto whitespace-nowrap p-1 [scrollbar-width:none] print:hidden',
          FLOATING_SURFACE,
        )}
        ref={ref}
        style={props.style}
      >
        {children}
      </Toolbar.Root>
    </div>
  );
}

/**
 * One entry serves the button in full: the mark is what the editor tests and toggles, the label
 * completes the translation key, and the keys are merely shown in the tooltip. Adding keys here
 * binds no shortcut.
 */
interface MarkButton {
  mark: string;
  icon: LucideIcon;
  label: 'bold' | 'italic' | 'underline' | 'strikethrough' | 'code' | 'highlight' | 'wavyUnderline';
  keys: string[];
}

const MARK_BUTTONS: MarkButton[] = [
  { mark: 'bold', icon: Bold, label: 'bold', keys: ['cmd', 'b'] },
  { mark: 'italic', icon: Italic, label: 'italic', keys: ['cmd', 'i'] },
  { mark: 'underline', icon: Underline, label: 'underline', keys: ['cmd', 'u'] },
  { mark: 'strikethrough', icon: Strikethrough, label: 'strikethrough', keys: ['cmd', 'shift', 'x'] },
  { mark: 'code', icon: Code, label: 'code', keys: ['cmd', 'e'] },
  { mark: 'highlight', icon: Highlighter, label: 'highlight', keys: ['cmd', 'shift', 'h'] },
  { mark: 'wavyUnderline', icon: SpellCheck2, label: 'wavyUnderline', keys: ['cmd', 'shift', 'u'] },
];

/** A pressed button must not take the selection out of the text. */
function keepSelection(event: MouseEvent): void {
  // The browser moves the focus on mousedown, before the click arrives, so preventing it at the
  // click would be too late.
  event.preventDefault();
}

function MarkToolbarButton({ mark, icon: Icon, label, keys }: MarkButton) {
  const { t } = useTranslation('memo');
  const editor = useEditorRef();
  const isOn = useEditorSelector((current) => Boolean(current.api.hasMark(mark)), [mark]);
  const name = t(`editorToolbar.${label}`);
  return (
    <ToolbarButton
      aria-label={name}
      onClick={() => {
        // The mark goes on the selection first; then the focus returns to the text, which matters
        // when the button was pressed from the keyboard and holds the focus itself.
        editor.tf.toggleMark(mark);
        editor.tf.focus();
      }}
      onMouseDown={keepSelection}
      pressed={isOn}
      tooltip={`${name} (${shortcutLabel(keys)})`}
    >
      <Icon aria-hidden />
    </ToolbarButton>
  );
}

export function LinkToolbarButton() {
  const { t } = useTranslation('memo');
  const editor = useEditorRef();
  // Without a selection there is nothing to search, and the result is false rather than undefined.
  // It has to be a boolean, because ToolbarButton draws a switch only for one.
  const isLink = useEditorSelector(
    (current) => Boolean(current.selection) && current.api.some({ match: { type: 'a' } }),
    [],
  );
  return (
    <ToolbarButton
      aria-label={t('editorToolbar.link')}
      onClick={() => triggerFloatingLink(editor, { focused: true })}
      onMouseDown={keepSelection}
      pressed={isLink}
      tooltip={t('editorToolbar.link')}
    >
      <Link aria-hidden />
    </ToolbarButton>
  );
}

/**
 * Has no on or off state, so it passes no pressed value and becomes a plain button. It does not
 * call for the focus either: after a mouse click the text still has it.
 */
export function OutdentToolbarButton() {
  const { t } = useTranslation('memo');
  const editor = useEditorRef();
  return (
    <ToolbarButton
      aria-label={t('editorToolbar.outdent')}
      onClick={() => outdent(editor)}
      onMouseDown={keepSelection}
      tooltip={t('editorToolbar.outdent')}
    >
      <IndentDecrease aria-hidden />
    </ToolbarButton>
  );
}

export function IndentToolbarButton() {
  const { t } = useTranslation('memo');
  const editor = useEditorRef();
  return (
    <ToolbarButton
      aria-label={t('editorToolbar.indent')}
      onClick={() => indent(editor)}
      onMouseDown={keepSelection}
      tooltip={t('editorToolbar.indent')}
    >
      <IndentIncrease aria-hidden />
    </ToolbarButton>
  );
}

export function GfmFloatingToolbarButtons() {
  // The buttons here all change the text, so one that can only be read gets none of them.
  if (useEditorReadOnly()) return null;
  return (
    <ToolbarGroup>
      <GfmTurnIntoToolbarButton />
      {MARK_BUTTONS.map((button) => (
        <MarkToolbarButton key={button.mark} {...button} />
      ))}
      <LinkToolbarButton />
      <OutdentToolbarButton />
      <IndentToolbarButton />
    </ToolbarGroup>
  );
}
