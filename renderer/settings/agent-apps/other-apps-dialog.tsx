/*
 * Shows a JSON snippet to paste into another app's settings, with numbered steps above it and a
 * copy button below. The caller holds the open state and passes in the server entry, and the text
 * is built from that entry on each render. Copying writes the text to the clipboard and then
 * changes the button's icon and words.
 */
import { Check, Copy } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import type { McpServerEntry } from '#bridge/contract/agent-connections.ts';
import { Button } from '#renderer/kit/button.tsx';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '#renderer/kit/dialog.tsx';
import { useCopied } from '#renderer/kit/use-copied.ts';

/** For apps that Orvo doesn't know: what to put into their settings by hand. */
export function OtherAppsDialog({
  open,
  onOpenChange,
  server,
}: {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  server: McpServerEntry;
}) {
  const { t } = useTranslation('common');
  const [isCopied, tellCopied] = useCopied();
  // The same string is displayed and copied, so the two can't differ. The indent of two puts
  // mcpServers, orvo and the entry's fields on lines of their own.
  const entry = JSON.stringify({ mcpServers: { orvo: server } }, null, 2);
  const copy = async () => {
    try {
      // Awaited first, so that the button doesn't claim a copy when the clipboard refuses the
      // write.
      await navigator.clipboard.writeText(entry);
      tellCopied();
    } catch (error) {
      console.error('[Settings] The entry for other apps could not be copied:', error);
    }
  };
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t('agentAppsOtherTitle')}</DialogTitle>
          <DialogDescription>{t('agentAppsOtherDescription')}</DialogDescription>
        </DialogHeader>
        <ol className="grid list-decimal gap-1 pl-5 text-sm marker:text-muted-foreground">
          <li>{t('agentAppsOtherStep1')}</li>
          <li>{t('agentAppsOtherStep2')}</li>
          <li>{t('agentAppsOtherStep3')}</li>
        </ol>
        <pre className="select-text whitespace-pre-wrap break-all rounded-md bg-muted p-3 font-mono text-xs">
          {entry}
        </pre>
        <Button className="justify-self-end" onClick={() => void copy()}>
          {isCopied ? <Check aria-hidden /> : <Copy aria-hidden />}
          {t(isCopied ? 'agentAppsCopied' : 'agentAppsCopy')}
        </Button>
      </DialogContent>
    </Dialog>
  );
}
