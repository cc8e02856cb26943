import { memo } from 'react';
import type { StyleProp, TextStyle } from 'react-native';
import { Text } from '@/platform/text';
import { formatVpnSessionClock } from '@/vpn/sessionClock';
import { useVpn } from '@/vpn/useVpn';

interface VpnSessionClockProps {
  visible: boolean;
  style?: StyleProp<TextStyle>;
  hiddenStyle?: StyleProp<TextStyle>;
  placeholder?: string;
}

/** Shows how long the connection has been up. No other part of its screen is redrawn each second. */
export const VpnSessionClock = memo(function VpnSessionClock(props: VpnSessionClockProps) {
  const { visible, style, hiddenStyle, placeholder = '00:00:00' } = props;
  const { connectionTime } = useVpn();
  return (
    <Text numberOfLines={1} aria-hidden={!visible} style={[style, !visible && hiddenStyle]}>
      {visible ? formatVpnSessionClock(connectionTime) : placeholder}
    </Text>
  );
});
