/*
 * Shows text that was read from a PDF in a dialog, with a button that copies it. It keeps no state
 * of its own: whoever renders it holds the text, the open flag and the copied flag, and does the
 * copying. The button's icon and tooltip follow the copied flag.
 */
import { Check, Copy } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Dialog, DialogContent, DialogTitle } from '#renderer/kit/dialog.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';

export function ExtractTextDialog({
  isOpen,
  onOpenChange,
  extractedText,
  onCopy,
  isCopied,
}: {
  isOpen: boolean;
  onOpenChange: (isOpen: boolean) => void;
  /**
   * An empty string disables the copy button and shows the "no text found" message in place of the
   * text.
   */
  extractedText: string;
  onCopy: () => void;
  /**
   * Changes the tooltip and the icon, but not the button's accessible name, which stays that of
   * copying.
   */
  isCopied: boolean;
}) {
  const { t } = useTranslation('slideViewer');
  return (
    <Dialog open={isOpen} onOpenChange={onOpenChange}>
      <DialogContent className="max-w-[672px]" aria-describedby={undefined}>
        <DialogTitle>{t('extractedText')}</DialogTitle>
        <Tooltip>
          <TooltipTrigger asChild>
            <button
              type="button"
              aria-label={t('copy')}
              disabled={!extractedText}
              onClick={onCopy}
              className="absolute top-4 right-11 rounded-sm text-muted-foreground outline-none transition-colors hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring disabled:opacity-40"
            >
              {isCopied ? <Check className="size-4" aria-hidden /> : <Copy className="size-4" aria-hidden />}
            </button>
          </TooltipTrigger>
          <TooltipContent sideOffset={4}>{t(isCopied ? 'copySuccess' : 'copy')}</TooltipContent>
        </Tooltip>
        <div className="h-[60vh] select-text overflow-y-auto whitespace-pre-wrap break-words text-sm leading-relaxed">
          {extractedText || <p className="text-muted-foreground">{t('noTextFound')}</p>}
        </div>
      </DialogContent>
    </Dialog>
  );
}
