import { useEffect } from 'react';
import { Text, View } from 'react-native';
import { bootSplash } from '@/platform/bootSplash';

export function App() {
  useEffect(() => {
    void bootSplash.hide({ fade: true });
  }, []);
  return (
    <View style={{ flex: 1, alignItems: 'center', justifyContent: 'center' }}>
      <Text>Corvath VPN</Text>
    </View>
  );
}
