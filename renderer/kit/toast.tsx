import { type ReactNode, useEffect } from 'react';
import toast, {
  type DefaultToastOptions,
  type Toast as ShownToast,
  ToastBar,
  Toaster,
  type ToastOptions,
} from 'react-hot-toast';
import { TITLE_BAR_HEIGHT } from './tooltip.tsx';

export type ToastCallOptions = Pick<ToastOptions, 'id' | 'duration'>;

export const TOAST_OPTIONS = {
  position: 'top-center',
  duration: 4000,
  style: {
    maxWidth: 'min(440px, calc(100vw - 32px))',
    borderRadius: 'var(--radius-lg)',
    background: 'var(--popover)',
    color: 'var(--popover-foreground)',
    boxShadow: 'var(--shadow-overlay)',
    fontSize: '13px',
    padding: '8px 12px',
    // Names of files may have no blank in them.
    overflowWrap: 'anywhere',
  },
} satisfies DefaultToastOptions;

export function showToast(message: string, options?: ToastCallOptions): void {
  toast(message, { ...TOAST_OPTIONS, ...options });
}

export function showSuccessToast(message: string, options?: ToastCallOptions): void {
  toast.success(message, { ...TOAST_OPTIONS, ...options });
}

/** Errors stay a little longer: they have to be read. */
export function showErrorToast(message: string, options?: ToastCallOptions): void {
  toast.error(message, { ...TOAST_OPTIONS, duration: 6000, ...options });
}

export function dismissToast(id: string): void {
  toast.dismiss(id);
}

type ShowContent = typeof toast | typeof toast.success;

function showWithAction(
  show: ShowContent,
  message: ReactNode,
  actionLabel: ReactNode,
  action: () => void,
  options?: ToastCallOptions,
): void {
  show(
    (shown) => (
      <span className="flex items-center gap-3">
        <span>{message}</span>
        <button
          type="button"
          className="shrink-0 whitespace-nowrap rounded-md bg-secondary px-2 py-1 font-medium text-xs outline-none hover:bg-foreground/15 focus-visible:ring-2 focus-visible:ring-ring"
          // The text that the toast is about keeps the caret.
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => {
            // First gone, then done: the action may show its own toast under the same id.
            toast.dismiss(shown.id);
            action();
          }}
        >
          {actionLabel}
        </button>
      </span>
    ),
    { ...TOAST_OPTIONS, duration: Number.POSITIVE_INFINITY, ...options },
  );
}

export function showToastWithAction(
  message: string,
  actionLabel: string,
  action: () => void,
  options?: ToastCallOptions,
): void {
  showWithAction(toast, message, actionLabel, action, options);
}

export function showSuccessToastWithAction(
  message: string,
  actionLabel: string,
  action: () => void,
  options?: ToastCallOptions,
): void {
  showWithAction(toast.success, message, actionLabel, action, options);
}

/** Stays until it is dismissed. As elements its texts follow the language. */
export function showErrorToastWithAction(
  message: ReactNode,
  actionLabel: ReactNode,
  action: () => void,
  options?: ToastCallOptions,
): void {
  showWithAction(toast.error, message, actionLabel, action, options);
}

/** A property of the page: how much room banners take at the top of the window. */
export const BANNERS_HEIGHT = '--banners-height';

const TOASTER = '[data-rht-toaster]';

export const isInToast = (element: Element) => element.closest(TOASTER) !== null;

/** Shows the window's toasts; each window that has any holds it once. */
export function Toast() {
  return (
    <Toaster
      position={TOAST_OPTIONS.position}
      toastOptions={TOAST_OPTIONS}
      containerStyle={{ top: `calc(${TITLE_BAR_HEIGHT + 8}px + var(${BANNERS_HEIGHT}, 0px))` }}
    >
      {(shown) => <Bar shown={shown} />}
    </Toaster>
  );
}

function Bar({ shown }: { shown: ShownToast }) {
  const { visible, style } = shown;
  useEffect(() => {
    // Toasts stay as long as the pointer is on one. Nobody says that it has left a toast that went away under it, as after a
    // press of its button: all later ones would stay for good.
    if (!visible)
      document.querySelector(TOASTER)?.dispatchEvent(new MouseEvent('mouseout', { bubbles: true }));
  }, [visible]);
  return (
    <ToastBar
      toast={shown}
      style={{ ...style, animation: `${visible ? 'toast-enter' : 'toast-exit'} 0.25s ease forwards` }}
    />
  );
}
