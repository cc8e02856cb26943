import { buildSettings as built } from './environment';
import type { BuildSettings } from './types';

export type { BuildSettings } from './types';

/** The development backend serves the page, and tells it in "/settings.js" where both origins are. */
const served = (globalThis as { corvathSettings?: Partial<BuildSettings> }).corvathSettings;

export const buildSettings: BuildSettings = { ...built, ...served };
