import type { GrowingTranslation } from '../text-table.ts';
import type { enLayout } from './en.ts';
import { jaFrame } from './ja-frame.ts';
import { jaPlugins } from './ja-plugins.ts';

export const jaLayout: GrowingTranslation<typeof enLayout> = { ...jaFrame, plugins: jaPlugins };
