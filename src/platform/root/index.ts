import type { ComponentType } from 'react';
import { AppRegistry } from 'react-native';

export function registerRoot(name: string, load: () => ComponentType): void {
  AppRegistry.registerComponent(name, load);
}
