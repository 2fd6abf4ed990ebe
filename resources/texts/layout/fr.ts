import type { GrowingTranslation } from '../text-table.ts';
import type { enLayout } from './en.ts';
import { frFrame } from './fr-frame.ts';
import { frPlugins } from './fr-plugins.ts';

export const frLayout: GrowingTranslation<typeof enLayout> = { ...frFrame, plugins: frPlugins };
