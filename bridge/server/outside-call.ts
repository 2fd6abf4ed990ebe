/**
 * Refuses a call that came from outside, for instance through the local API, to an operation that only Orvo's own
 * windows may ask for. It is expected and never reported as a fault.
 */
export class OutsideCallRefusedError extends Error {
  override readonly name = 'OutsideCallRefusedError';
}
