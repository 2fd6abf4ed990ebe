/** A text over which a light goes from time to time. */
export function ShinyText({
  text,
  disabled = false,
  speed = 5,
}: {
  text: string;
  disabled?: boolean;
  /** How many seconds it takes. */
  speed?: number;
}) {
  return (
    <span className="shiny-text">
      {text}
      {!disabled && (
        <span aria-hidden className="shiny-text-light" style={{ animationDuration: `${speed}s` }}>
          {text}
        </span>
      )}
    </span>
  );
}
