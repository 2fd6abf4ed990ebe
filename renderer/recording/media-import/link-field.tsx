/*
 * Wraps a text field for a single link, with its own handling of paste and Enter.
 */
import { TextField } from '#renderer/kit/text-field.tsx';

interface LinkFieldProps {
  placeholder: string;
  value: string;
  onChange: (value: string) => void;
  onEnter: () => void;
  disabled: boolean;
}

/** Takes one link: a pasted one takes the place of what was there. */
export function LinkField({ placeholder, value, onChange, onEnter, disabled }: LinkFieldProps) {
  return (
    <TextField
      autoFocus
      inputMode="url"
      spellCheck={false}
      placeholder={placeholder}
      aria-label={placeholder}
      value={value}
      disabled={disabled}
      onChange={(event) => onChange(event.target.value)}
      onPaste={(event) => {
        const link = event.clipboardData.getData('text').trim();
        // The browser would insert the text at the caret and join two links. A blank paste changes
        // nothing.
        event.preventDefault();
        if (link) onChange(link);
      }}
      onKeyDown={(event) => {
        // While an input method is composing, Enter confirms the characters and mustn't start the
        // import.
        if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
        event.preventDefault();
        onEnter();
      }}
    />
  );
}
