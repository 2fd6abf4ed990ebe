/*
 * Renders single frames of the week grid to static markup and checks the names of days and hours
 * and how many parts have faded in.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test, vi } from 'vitest';
import '#renderer/foundation/language/language.ts';
import { WeekGrid } from './calendar-picture.tsx';

vi.mock('#bridge/client/window.ts', () => ({
  api: { desktopSync: { onStoreChanged() {} }, storage: { onChanged() {}, onReset() {} } },
  bootstrap: { services: new Set(), platform: 'linux' },
}));

const draw = (clock: number, locale = 'en') =>
  renderToStaticMarkup(<WeekGrid clock={clock} locale={locale} />);

test('days and hours are named in the language of the interface', () => {
  expect(draw(0)).toMatch(/>Mon<.*>Fri<.*>09<.*>13</);
  expect(draw(0, 'ko')).toMatch(/>월<.*>금<.*>9시<.*>13시</);
});

test('the week fills before the present reaches the meeting, and begins empty', () => {
  // Counts finished fades only, since the character after the 1 must end the value. At 3 seconds
  // these are the five other events, the meeting and the line of the present: 7.
  const shown = (clock: number) => draw(clock).match(/opacity:1[;"]/g)?.length ?? 0;
  expect([0, 1.2, 3].map(shown)).toEqual([0, expect.any(Number), 7]);
  expect(shown(1.2)).toBeGreaterThan(1);
});
