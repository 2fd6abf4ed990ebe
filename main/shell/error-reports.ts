/** Tells the developers of unexpected errors, each kind once in a while. No service is connected: nothing is sent. */
export function captureErrorOncePerWindow(
  _key: string,
  _error: Error,
  _properties: Record<string, unknown> = {},
  _windowMs?: number,
): void {}

/** Tells the developers of an unexpected error. No service is connected: nothing is sent. */
export function captureError(_error: Error, _properties: Record<string, unknown> = {}): void {}
