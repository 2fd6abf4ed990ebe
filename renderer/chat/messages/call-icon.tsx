import { SquareTerminal } from 'lucide-react';
import { ServiceMark } from '#renderer/kit/service-mark.tsx';

/** The mark of a `ToolCallTexts.service`. */
export const callIcon = (service: string) =>
  service === 'cli' ? (
    <SquareTerminal aria-hidden className="size-4 shrink-0 text-muted-foreground" />
  ) : (
    <ServiceMark service={service} />
  );
