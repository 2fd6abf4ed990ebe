/*
 * Pins down the pure helpers behind text boxes and remembered settings: font sizes, the scale of a
 * corner drag, offsets read from computed styles, and values read back from storage. The helpers
 * get plain numbers, strings and key presses, so no page or viewer is needed. Only the storage
 * test replaces a global, with a map that it fills step by step.
 */
import { describe, expect, test, vi } from 'vitest';
import { parseCssTransformOffset, parseCssTranslateOffset } from './element-offset.ts';
import { readLastPage, readStoredColor, readStoredTextFontSize } from './remembered.ts';
import { type Corner, cornerDragScale } from './text-resize.ts';
import { clampTextFontSize, getTextFontSizeShortcutStep, stepTextFontSize } from './text-size.ts';

test('sizes: held within the list, stepped through it', () => {
  // 13 is kept although a step up from 12 leads to 14: a size needn't be one of the steps.
  expect([100, 5.4, 12.5, 13].map(clampTextFontSize)).toEqual([96, 6, 13, 13]);
  // At the ends, 96 and 6, a further step changes nothing.
  expect([12, 13, 96].map((size) => stepTextFontSize(size, 1))).toEqual([14, 14, 96]);
  expect([13, 6].map((size) => stepTextFontSize(size, -1))).toEqual([12, 6]);
  const press = { code: 'Period', ctrlKey: true, metaKey: false, shiftKey: true, altKey: false };
  expect(getTextFontSizeShortcutStep(press)).toBe(1);
  expect(getTextFontSizeShortcutStep({ ...press, code: 'Comma' })).toBe(-1);
  expect(getTextFontSizeShortcutStep({ ...press, altKey: true })).toBeUndefined();
});

describe('dragging a corner', () => {
  const box = { left: 100, right: 200, top: 100, bottom: 150 };
  // For 'br' the fixed corner is (100, 100) and the diagonal (100, 50). The pointer at (250, 175)
  // is (150, 75) away: (15000 + 3750) / 12500 = 1.5. Beyond the fixed corner the scale turns
  // negative.
  test.each<[string, Corner, number, number, number]>([
    ['half again as far along the diagonal', 'br', 250, 175, 1.5],
    ['to the left from the left', 'tl', 0, 50, 2],
    ['past the fixed corner', 'br', 0, 50, -1],
    ['not at all', 'tr', 200, 100, 1],
  ])('%s', (_name, corner, x, y, scale) => {
    expect(cornerDragScale(box, corner, x, y)).toBeCloseTo(scale);
  });
  test('a box without a size stays as it is', () => {
    // The diagonal has length 0 here, and dividing by its square would give no usable number.
    expect(cornerDragScale({ left: 5, right: 5, top: 5, bottom: 5 }, 'br', 50, 50)).toBe(1);
  });
});

test('how far computed styles move an element', () => {
  expect(parseCssTransformOffset('none')).toEqual({ x: 0, y: 0 });
  expect(parseCssTransformOffset('matrix(1, 0, 0, 1, 10, 20)')).toEqual({ x: 10, y: 20 });
  // In the 3D form the offsets are the 13th and 14th numbers, not the 5th and 6th.
  const threeDimensional = 'matrix3d(1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 3, -4, 0, 1)';
  expect(parseCssTransformOffset(threeDimensional)).toEqual({ x: 3, y: -4 });
  expect(parseCssTranslateOffset('none')).toEqual({ x: 0, y: 0 });
  expect(parseCssTranslateOffset('0px 4px')).toEqual({ x: 0, y: 4 });
});

test('what is remembered counts only when it can be meant', () => {
  const stored = new Map<string, string>();
  vi.stubGlobal('localStorage', { getItem: (key: string) => stored.get(key) ?? null });
  // A name, five digits and a letter beyond f are refused; upper case passes and comes back as
  // stored.
  const colors = { red: undefined, '#12345': undefined, '#12345g': undefined, '#ABCdef': '#ABCdef' };
  for (const [text, color] of Object.entries(colors)) {
    stored.set('color', text);
    expect(readStoredColor('color')).toBe(color);
  }
  // Page 0 and text that isn't a number both fall back to page 1.
  for (const [text, page] of Object.entries({ '0': 1, abc: 1, '17': 17 })) {
    stored.set('slide-last-page:lecture', text);
    expect(readLastPage('lecture')).toBe(page);
  }
  expect(readLastPage(undefined)).toBe(1);
  // Nothing is stored under the size's key yet, so this is the default.
  expect(readStoredTextFontSize()).toBe(12);
  stored.set('slide-text-font-size', '13');
  expect(readStoredTextFontSize()).toBe(13);
});
