import { useState } from 'react';
import './rolling-text.css';

const STAGGER_S = 0.02;

/** A text whose changed letters roll away while the new ones come up from below, one after the other. */
export function RollingText({ text }: { text: string }) {
  const [shown, setShown] = useState({ text, before: '', changes: 0 });
  if (shown.text !== text) setShown({ text, before: shown.text, changes: shown.changes + 1 });
  const { before, changes } = shown;
  const now = [...shown.text];
  const old = [...before];
  const waveStart = Math.max(
    0,
    now.findIndex((letter, index) => letter !== old[index]),
  );
  const delay = (index: number) => ({ animationDelay: `${Math.max(0, index - waveStart) * STAGGER_S}s` });
  return (
    <span className="relative inline-block whitespace-pre">
      {now.map((letter, index) => (
        <span
          // biome-ignore lint/suspicious/noArrayIndexKey: a letter is told by its place
          key={`${index} ${letter}`}
          className={changes > 0 && letter !== old[index] ? 'rolling-in' : 'inline-block'}
          style={delay(index)}
        >
          {letter}
        </span>
      ))}
      {changes > 0 && (
        // The whole old text, so that each letter leaves from where it stood.
        <span key={changes} className="absolute inset-y-0 left-0">
          {old.map((letter, index) => (
            <span
              // biome-ignore lint/suspicious/noArrayIndexKey: a text that changes no more
              key={index}
              className={letter === now[index] ? 'invisible inline-block' : 'rolling-out'}
              style={delay(index)}
            >
              {letter}
            </span>
          ))}
        </span>
      )}
    </span>
  );
}
