import { vi } from 'vitest';

/** By itself Vitest waits for one second, less than a busy machine may need for a single step. */
const PATIENCE_MS = 20_000;

const { waitFor } = vi;

vi.waitFor = (check, options) =>
  waitFor(check, typeof options === 'number' ? options : { timeout: PATIENCE_MS, ...options });
