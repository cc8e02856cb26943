import { View, type ViewProps } from 'react-native';

/** What appears or changes in here is read out by a screen reader. Errors have the role "alert" too. */
export function LiveRegion(props: ViewProps) {
  // Android leaves out views that only group others, and their properties with them.
  return <View aria-live="polite" collapsable={false} {...props} />;
}
