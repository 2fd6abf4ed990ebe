/*
 * Draws the app's icon as a decoration that can't be dragged.
 */
import icon from '#resources/icons/orvo.svg';

export function OrvoAppIcon({ className = '' }: { className?: string }) {
  return <img src={icon} alt="" draggable={false} className={`object-contain ${className}`} />;
}
