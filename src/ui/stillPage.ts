import { createStore } from '@/tools/store';

/** True while the user looks at a page on which nothing may come or go by itself, or a thumb would miss its aim. */
export const stillPage = createStore(false);
