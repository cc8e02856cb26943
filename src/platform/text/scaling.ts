import { createStore } from '@/tools/store';

/** The highest multiplier that the user's font size may apply to a text without a cap of its own. */
export const defaultFontScaleCap = createStore<number | undefined>(undefined);
