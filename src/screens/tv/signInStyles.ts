import { StyleSheet } from 'react-native';

/** The two ways to sign a TV in look alike: words on one side, what they speak of on the other. */
export const signInStyles = StyleSheet.create({
  sides: { flexDirection: 'row', alignItems: 'center', gap: 48 },
  words: { flex: 1, gap: 16 },
  otherWay: { alignSelf: 'flex-start', marginTop: 8 },
});
