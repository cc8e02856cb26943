import { createStore } from '@/tools/store';

/** The height that notes over every screen take at its top. Pages begin below them. */
export const topRoom = createStore(0);
