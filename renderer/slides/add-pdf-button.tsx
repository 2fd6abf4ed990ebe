/*
 * Shows a button that opens a file picker and uploads the chosen file to a note. The upload hook
 * owns the whole course of it: it supplies the ref and change handler for a hidden file input, the
 * click handler for the visible button, and the flag that turns the icon into a spinner.
 */
import { FilePlus } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';
import { SLIDES_FILE_ACCEPT, useSlidesUpload } from './use-slides-upload.ts';

/** Makes a note one with slides. */
export function AddPdfButton({
  noteId,
  disabled = false,
  className,
  iconClassName,
}: {
  noteId: string;
  disabled?: boolean;
  className?: string;
  iconClassName?: string;
}) {
  const { t } = useTranslation('slideViewer');
  const { fileInputRef, isUploading, openFilePicker, handleFileChange } = useSlidesUpload(noteId);
  // The input is rendered outside the button and in both states, so the hook's ref stays attached
  // while an upload runs. The button is disabled for that time, even if the caller's `disabled` is
  // false.
  return (
    <>
      <input ref={fileInputRef} type="file" accept={SLIDES_FILE_ACCEPT} onChange={handleFileChange} hidden />
      <Tooltip>
        <TooltipTrigger asChild>
          <Button
            variant="outline"
            size="sm"
            disabled={disabled || isUploading}
            onClick={openFilePicker}
            className={className}
          >
            {isUploading ? (
              <Spinner className={cn('size-4', iconClassName)} />
            ) : (
              <FilePlus className={iconClassName} aria-hidden />
            )}
            {t('convertToSlideNote')}
          </Button>
        </TooltipTrigger>
        <TooltipContent sideOffset={4}>{t('addPdf')}</TooltipContent>
      </Tooltip>
    </>
  );
}
