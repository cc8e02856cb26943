import { Text } from 'react-native';
import { BUILT_SCREENS, type RouteName, type TabName } from '@/navigation/routes';
import { SCREENS } from './screens';

/** Gives the tests of a file screens that don't exist yet: each shows its name. */
export function withScreens(...names: (RouteName | TabName)[]): void {
  const built = BUILT_SCREENS as unknown as string[];
  const table = SCREENS as { [name: string]: unknown };
  beforeAll(() => {
    built.push(...names);
    for (const name of names) table[name] = () => () => <Text>{name}</Text>;
  });
  afterAll(() => {
    built.splice(-names.length);
    for (const name of names) delete table[name];
  });
}
