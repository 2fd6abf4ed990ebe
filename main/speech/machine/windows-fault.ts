/*
 * Finds out from the Windows event log whether this program has crashed or hung since a given
 * moment. One function queries the log through wevtutil, the other picks the first event of this
 * program out of the XML. A log that can't be read yields null and no error, which keeps "none"
 * for a log that was read and held nothing on the program.
 */
import { execFile } from 'node:child_process';
import path from 'node:path';
import { promisify } from 'node:util';
import { WINDOWS_FAULT_EVENTS, WINDOWS_FAULT_TIMEOUT_MS } from '../constants.ts';

/** What Windows wrote down about the end of a program. */
export interface WindowsFaultInfo {
  /** "none": it wrote down nothing. Null: nobody knows. */
  win_fault: 'crash' | 'hang' | 'none' | null;
  win_fault_module: string | null;
  win_exception_code: string | null;
  win_fault_offset: string | null;
}

const CRASH_EVENT = '1000';
const HANG_EVENT = '1002';

const fault = (win_fault: WindowsFaultInfo['win_fault']): WindowsFaultInfo => ({
  win_fault,
  win_fault_module: null,
  win_exception_code: null,
  win_fault_offset: null,
});

export async function findWindowsFault(since: number): Promise<WindowsFaultInfo> {
  if (process.platform !== 'win32') return fault(null);
  try {
    const tool = path.win32.join(process.env.SystemRoot ?? 'C:\\Windows', 'System32', 'wevtutil.exe');
    const provider = "Provider[@Name='Application Error' or @Name='Application Hang']";
    const time = `TimeCreated[@SystemTime>='${new Date(since).toISOString()}']`;
    // The query doesn't filter by program; parseWindowsFault compares the names afterwards.
    const query = `*[System[${provider} and (EventID=${CRASH_EVENT} or EventID=${HANG_EVENT}) and ${time}]]`;
    const { stdout } = await promisify(execFile)(
      tool,
      ['qe', 'Application', `/q:${query}`, '/f:xml', `/c:${WINDOWS_FAULT_EVENTS}`],
      { timeout: WINDOWS_FAULT_TIMEOUT_MS, windowsHide: true, encoding: 'utf8' },
    );
    return parseWindowsFault(stdout, path.basename(process.execPath));
  } catch (error) {
    console.error('[PipelineSafety] Failed to read the Windows event log:', error);
    return fault(null);
  }
}

export function parseWindowsFault(xml: string, appName: string): WindowsFaultInfo {
  for (const event of xml.split('</Event>')) {
    // Self-closing Data elements are matched too, with no text, so that the places of those after
    // them don't shift.
    const fields = [
      ...event.matchAll(/<Data(?:\s+Name=(?:'([^']*)'|"([^"]*)"))?\s*(?:\/>|>([^<]*)<\/Data>)/g),
    ];
    // Looks a field up by name and, where no element bears that name, by its place: the exception
    // code is then the seventh, at index 6. Empty text becomes null.
    const fieldOf = (name: string, place: number) => {
      const field = fields.find(([, single, double]) => (single ?? double) === name) ?? fields[place];
      return field?.[3] || null;
    };
    // Also passes over the remainder after the last closing tag, which has no fields.
    if (fieldOf('AppName', 0)?.toLowerCase() !== appName.toLowerCase()) continue;
    const id = /<EventID[^>]*>\s*(\d+)\s*<\/EventID>/.exec(event)?.[1];
    if (id === HANG_EVENT) return fault('hang');
    if (id !== CRASH_EVENT) continue;
    return {
      win_fault: 'crash',
      win_fault_module: fieldOf('ModuleName', 3),
      win_exception_code: fieldOf('ExceptionCode', 6),
      win_fault_offset: fieldOf('FaultingOffset', 7),
    };
  }
  return fault('none');
}
