/*
 * Puts the onboarding flow into a dialog and decides when that dialog may close. The parent holds
 * both the open state and the current step, and the flow reports its changes back through the
 * callbacks. While hasCompletedOnboarding is false, the dialog's own attempts to close are
 * stopped; the end of the flow calls onOpenChange(false) directly.
 */
import { Dialog, DialogContent, DialogTitle } from '#renderer/kit/dialog.tsx';
import { OnboardingFlow } from './onboarding-flow.tsx';
import type { OnboardingStep } from './steps.tsx';

/** The first steps with Orvo. Until they are done, nothing but their end closes the dialog. */
export function OnboardingDialog({
  open,
  onOpenChange,
  hasCompletedOnboarding,
  currentStep,
  onStepChange,
}: {
  open: boolean;
  onOpenChange(open: boolean): void;
  hasCompletedOnboarding: boolean;
  currentStep: OnboardingStep;
  onStepChange(step: OnboardingStep): void;
}) {
  const keepOpen = (event: Event) => {
    if (!hasCompletedOnboarding) event.preventDefault();
  };
  return (
    <Dialog
      open={open}
      onOpenChange={(isOpen) => {
        // Drops a close request before completion, whatever raised it, while opening passes. The
        // flow's onComplete bypasses this check, so it works even while the flag is still false.
        if (isOpen || hasCompletedOnboarding) onOpenChange(isOpen);
      }}
    >
      <DialogContent
        aria-describedby={undefined}
        showCloseButton={hasCompletedOnboarding}
        className="flex h-[500px] max-h-[calc(100%-2rem)] max-w-[560px] flex-col gap-0 overflow-hidden rounded-2xl p-5"
        onEscapeKeyDown={keepOpen}
        onPointerDownOutside={keepOpen}
        onInteractOutside={keepOpen}
      >
        <DialogTitle className="sr-only">Onboarding</DialogTitle>
        <OnboardingFlow
          currentStep={currentStep}
          onStepChange={onStepChange}
          onComplete={() => onOpenChange(false)}
        />
      </DialogContent>
    </Dialog>
  );
}
