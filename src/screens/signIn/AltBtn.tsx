/*
 * Draws a wide button with an icon, a label, an optional second line and an arrow that a spinner
 * replaces during loading. It keeps no state: the caller sets both flags and gets the press.
 */
import type { ReactNode } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { Text } from '@/platform/text';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { Fonts } from '@/ui/tokens';

interface AltBtnProps {
  icon: ReactNode;
  label: string;
  /**
   * Also joins the spoken name: "Label. Sub" instead of "Label". An empty text counts as none.
   */
  sub?: string;
  /**
   * This alone blocks presses. Loading doesn't, so a caller who wants no second press sets both.
   */
  disabled?: boolean;
  /** A spinner in place of the arrow. */
  loading?: boolean;
  onPress: () => void;
}

/** A way to sign in that leads elsewhere. */
export function AltBtn({ icon, label, sub, disabled = false, loading = false, onPress }: AltBtnProps) {
  const { ink, inkSoft, inkDim, card, lineStrong, accent } = useRedesignTokens();
  // A disabled row fades to 0.48, but not while it loads, so the spinner stays at full strength.
  // An enabled row dims to 0.8 under the finger.
  return (
    <Pressable
      role="button"
      aria-label={sub ? `${label}. ${sub}` : label}
      aria-disabled={disabled}
      aria-busy={loading}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.row,
        {
          backgroundColor: card,
          borderColor: lineStrong,
          opacity: disabled && !loading ? 0.48 : pressed ? 0.8 : 1,
        },
      ]}
    >
      <View style={styles.icon}>{icon}</View>
      <View style={styles.copy}>
        <Text style={[styles.label, { color: ink }]}>{label}</Text>
        {sub ? <Text style={[styles.sub, { color: inkSoft }]}>{sub}</Text> : null}
      </View>
      {loading ? (
        <ActivityIndicator size={18} color={accent} />
      ) : (
        <SvgIcon name="chevron-right" size={18} color={inkDim} />
      )}
    </Pressable>
  );
}

/**
 * The height is a minimum, so the row can grow with longer text.
 */
const styles = StyleSheet.create({
  row: {
    minHeight: 56,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingVertical: 12,
    paddingHorizontal: 14,
    borderRadius: 15,
    borderWidth: 1,
  },
  icon: { width: 24, alignItems: 'center' },
  copy: { flex: 1, gap: 2 },
  label: { fontSize: 15, lineHeight: 20, fontWeight: '600', fontFamily: Fonts.bodySemibold },
  sub: { fontSize: 12, lineHeight: 17, fontFamily: Fonts.body },
});
