import { expect, test, vi } from 'vitest';
import { finishLeftWork, openRooms, startBesideWindow } from './joined-rooms.ts';
import { Shutdown } from './process/shutdown.ts';
import type { Core, Room } from './room.ts';

test('lower rooms come first, and one that fails or hangs holds up no other', async () => {
  vi.useFakeTimers();
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const order: string[] = [];
  const note = (what: string) => () => void order.push(what);
  const fail = () => Promise.reject(new Error('no disk'));
  const shutdown = new Shutdown();
  const core = { shutdown } as unknown as Core;
  const rooms: Room[] = [
    {
      name: 'low',
      open: note('low open'),
      operations: note('low operations'),
      services: [
        { name: 'broken', moment: 'beforeWindow', start: fail },
        { name: 'late', moment: 'whenIdle', start: note('late') },
        { name: 'hanging', moment: 'withWindow', start: () => new Promise(() => {}) },
      ],
      cleanUps: { database: note('low ends') },
      finishLeftWork: [fail, note('low finished')],
    },
    {
      name: 'high',
      open: note('high open'),
      operations: note('high operations'),
      services: [{ name: 'tray', moment: 'withWindow', start: note('tray') }],
      cleanUps: { tray: note('high ends') },
      finishLeftWork: [note('high finished')],
    },
  ];

  await openRooms(rooms, core);
  expect(order.splice(0)).toEqual(['low open', 'high open', 'low operations', 'high operations']);
  startBesideWindow(rooms, core);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(order.splice(0)).toEqual(['tray', 'late']);
  await finishLeftWork(rooms, core);
  expect(order.splice(0)).toEqual(['low finished', 'high finished']);
  await shutdown.run();
  expect(order).toEqual(['high ends', 'low ends']);
  expect(logged).toHaveBeenCalledTimes(2);
  vi.useRealTimers();
  vi.restoreAllMocks();
});
