import { StyleSheet } from 'react-native';

/** A row of a card, ruled off from the next one. */
export const rowFrame = StyleSheet.create({
  row: {
    minHeight: 64,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 14,
    paddingVertical: 12,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  last: { borderBottomWidth: 0 },
  pressed: { opacity: 0.72 },
});
