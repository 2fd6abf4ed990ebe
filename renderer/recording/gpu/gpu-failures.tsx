/*
 * Listens for the results of starting on a graphics card while it is mounted, and keeps the last
 * failed one for the dialog.
 */
import { useEffect, useState } from 'react';
import { api } from '#bridge/client/window.ts';
import type { GpuInitResult } from '#bridge/contract/transcription.ts';
import { changeTranscriptionSettings } from '../use-transcription-settings.ts';
import { GpuErrorDialog } from './gpu-error-dialog.tsx';

/** Opens the dialog each time that speech recognition finds no graphics card to run on. */
export function GpuFailures() {
  const [open, setOpen] = useState(false);
  const [{ attempts }, setResult] = useState<GpuInitResult>({ success: true, attempts: [] });
  // The arrow hands the subscription's return value to React as the effect's cleanup.
  useEffect(
    () =>
      api.transcription.onGpuInitResult((result) => {
        // A success neither closes an open dialog nor replaces the attempts it shows.
        if (result.success) return;
        setResult(result);
        setOpen(true);
      }),
    [],
  );
  return (
    <GpuErrorDialog
      open={open}
      onOpenChange={setOpen}
      isAllFailed={attempts.length > 1}
      attempts={attempts.filter(({ success }) => !success)}
      onUseAuto={() => changeTranscriptionSettings({ selectedGpuDevice: 'auto' })}
    />
  );
}
