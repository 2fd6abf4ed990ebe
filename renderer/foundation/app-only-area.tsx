/*
 * On the web, cancels presses in the capture phase, before React handlers inside can act on them,
 * and asks for the app download; elsewhere the children are returned without a wrapper.
 */
import type { ReactNode, SyntheticEvent } from 'react';
import { requestAppDownload, webBootstrap } from './web-build.ts';

const cancel = (event: SyntheticEvent) => {
  event.preventDefault();
  event.stopPropagation();
};

/** On the web, whatever is pressed in here asks for the desktop program instead. */
export function AppOnlyArea({ children }: { children: ReactNode }) {
  if (!webBootstrap()) return children;
  const offerApp = (event: SyntheticEvent) => {
    cancel(event);
    requestAppDownload();
  };
  return (
    <div
      className="contents"
      onPointerDownCapture={cancel}
      onClickCapture={offerApp}
      onKeyDownCapture={(event) => {
        // Other keys pass, so Tab still moves the focus.
        if (event.key === 'Enter' || event.key === ' ') offerApp(event);
      }}
    >
      {children}
    </div>
  );
}
