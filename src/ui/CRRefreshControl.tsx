import type { RefreshControlProps } from 'react-native';
import { RefreshControl } from '@/platform/refreshControl';
import { useRedesignTokens } from './redesign';

/** Pull to refresh in the colours of the theme. Lists hand their content in as children. */
export function CRRefreshControl(props: RefreshControlProps) {
  const { accent, card } = useRedesignTokens();
  return <RefreshControl {...props} tintColor={accent} colors={[accent]} progressBackgroundColor={card} />;
}
