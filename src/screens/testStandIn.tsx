import { Text } from 'react-native';

/** In place of a screen's module, for tests that only ask which screen is shown: its name. */
export const standIn = (name: string) => ({ [name]: () => <Text>{name}</Text> });
