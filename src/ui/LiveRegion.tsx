import { View, type ViewProps } from 'react-native';

/** What appears or changes in here is read out by a screen reader. Errors have the role "alert" too. */
export function LiveRegion(props: ViewProps) {
  // A phone leaves out a view that only groups others, and its word with it.
  return <View aria-live="polite" collapsable={false} {...props} />;
}
