/*
 * Keeps the boot splash up, then registers the component that the system starts.
 */
import type { ComponentType } from 'react';
import { AppRegistry } from 'react-native';
import { bootSplash } from '../bootSplash';

export function registerRoot(name: string, load: () => ComponentType): void {
  bootSplash.keep();
  AppRegistry.registerComponent(name, load);
}
