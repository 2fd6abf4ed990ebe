import { buildInterface } from './interface.ts';

buildInterface();
await import('../main/entry.ts');
