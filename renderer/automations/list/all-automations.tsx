/*
 * Shows a field for describing a new automation above the list of existing ones. The field is
 * there only when signed in; otherwise an invitation to sign in takes its place once the data has
 * loaded. Submitting goes through the navigation's open, with the text, any context and the
 * field's box.
 */
import { useEffect, useRef, useState } from 'react';
import { useAutomationsNav } from '#renderer/foundation/navigation/automations-nav.ts';
import { AutomationComposer } from '../composer/automation-composer.tsx';
import { isRequest } from '../composer/request-text.ts';
import { useAutomationsData } from '../reads/use-automations-data.ts';
import { loadAutomationDialog } from '../window/automation-window-host.tsx';
import { AutomationList } from './automation-list.tsx';
import { takeRequestContext } from './request-context.ts';
import { SignInToMake } from './sign-in-to-make.tsx';

/** All automations of the account, and where the next one begins. */
export function AllAutomations({ signedIn }: { signedIn: boolean }) {
  const data = useAutomationsData();
  const { open } = useAutomationsNav();
  // Passed uncalled, so that React takes the context when mounting and not again at each render.
  // Later requests from the same mount reuse it.
  const [context] = useState(takeRequestContext);
  const [request, setRequest] = useState('');
  const box = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLTextAreaElement>(null);
  useEffect(() => void loadAutomationDialog(), []);
  useEffect(() => {
    if (!signedIn) return;
    // The dialog around it first takes the focus itself.
    const frame = requestAnimationFrame(() => field.current?.focus());
    // Cancels a focus still waiting if the view goes away or the sign-in changes first.
    return () => cancelAnimationFrame(frame);
  }, [signedIn]);

  // Blank context is left out of the target altogether, and the field is emptied before the new
  // automation opens.
  const submit = (text: string) => {
    if (!isRequest(text)) return;
    setRequest('');
    open({ kind: 'new', request: text.trim(), ...(context && { context }) }, box.current ?? undefined);
  };
  return (
    <div className="flex flex-col gap-6">
      {signedIn ? (
        <div ref={box}>
          <AutomationComposer
            isTall
            fieldRef={field}
            value={request}
            canSubmit={isRequest(request)}
            onChange={setRequest}
            onSubmit={submit}
          />
        </div>
      ) : (
        data.isLoaded && <SignInToMake />
      )}
      <AutomationList data={data} />
    </div>
  );
}
