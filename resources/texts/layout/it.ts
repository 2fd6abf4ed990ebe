import type { GrowingTranslation } from '../text-table.ts';
import type { enLayout } from './en.ts';
import { itFrame } from './it-frame.ts';
import { itPlugins } from './it-plugins.ts';

export const itLayout: GrowingTranslation<typeof enLayout> = { ...itFrame, plugins: itPlugins };
