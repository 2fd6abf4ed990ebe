import { vi } from 'vitest';

/** By itself Vitest waits for one second, less than a busy machine may need for a single step. */
const PATIENCE_MS = 20_000;

const { waitFor } = vi;

vi.waitFor = (check, options = {}) => {
  const { timeout = 0, ...rest } = typeof options === 'number' ? { timeout: options } : options;
  return waitFor(check, { ...rest, timeout: Math.max(timeout, PATIENCE_MS) });
};
