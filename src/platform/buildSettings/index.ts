export { buildSettings } from './environment';
export type { BuildSettings } from './types';
