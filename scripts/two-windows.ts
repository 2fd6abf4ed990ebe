/** The program with a second window of notes beside the first. */
import { InterfaceWindows } from '#main/shell/windows/interface-windows.ts';

const { open } = InterfaceWindows.prototype;
InterfaceWindows.prototype.open = async function (options) {
  const first = await open.call(this, options);
  if (options.isMain) await open.call(this, { page: '/', bounds: { x: 0, y: 0, width: 900, height: 670 } });
  return first;
};
const entry = '../main/entry.js';
await import(entry);
