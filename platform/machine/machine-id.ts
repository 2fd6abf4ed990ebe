import { createHmac } from 'node:crypto';
import { readFileSync } from 'node:fs';

const PLACES = ['/etc/machine-id', '/var/lib/dbus/machine-id'];

/**
 * A number that stays the same for this installation of the system; empty when the system has none. The system's own
 * number names the machine to every program, and must not leave it: this one is made from it for Orvo alone.
 */
export function readMachineId(): string {
  for (const place of PLACES) {
    const id = read(place);
    if (id !== '') return createHmac('sha256', id).update('orvo').digest('hex').slice(0, 32);
  }
  return '';
}

function read(file: string): string {
  try {
    return readFileSync(file, 'utf8').trim();
  } catch {
    return '';
  }
}
