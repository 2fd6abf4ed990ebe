import { type PointerEvent, useEffect, useRef } from 'react';
import { api } from '#bridge/client/window.ts';
import { CHIP_DRAG_DISTANCE } from '#shared/recording/floating-windows.ts';

const endDrag = (at?: { x: number; y: number }) => void api.recordingChip.endDrag(at);

/**
 * Lets an element be the handle that the chip is dragged by; a click on it opens the note that is recorded. The core moves
 * the window: this page would lose sight of a quick pointer.
 */
export function useRecordingChipDrag() {
  const press = useRef<{ pointerId: number; x: number; y: number } | null>(null);
  const isDragged = useRef(false);
  const end = (at?: { x: number; y: number }) => {
    if (!press.current) return;
    press.current = null;
    endDrag(at);
  };
  useEffect(() => () => endDrag(), []);

  return {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      if (event.button !== 0) return;
      const { pointerId, screenX: x, screenY: y } = event;
      press.current = { pointerId, x, y };
      isDragged.current = false;
      event.currentTarget.setPointerCapture(pointerId);
      void api.recordingChip.beginDrag({ x, y });
    },
    onPointerMove({ pointerId, buttons, screenX, screenY }: PointerEvent) {
      if (press.current?.pointerId !== pointerId) return;
      const { x, y } = press.current;
      // Let go where this page didn't hear of it.
      if (!(buttons & 1)) end();
      else if (Math.hypot(screenX - x, screenY - y) >= CHIP_DRAG_DISTANCE) isDragged.current = true;
    },
    onPointerUp: ({ screenX: x, screenY: y }: PointerEvent) => end({ x, y }),
    onPointerCancel: () => end(),
    onLostPointerCapture: () => end(),
    onClick() {
      if (!isDragged.current) void api.recordingChip.openApp();
      isDragged.current = false;
    },
  };
}
