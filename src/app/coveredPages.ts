import { createStore } from '@/tools/store';

/** Something lies over all pages that nobody gets past: a screen reader must not find them below it. */
export const arePagesCovered = createStore(false);
