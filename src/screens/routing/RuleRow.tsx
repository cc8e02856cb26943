/*
 * Draws one custom rule as its target and route, such as "example.com · via VPN", with a button
 * that removes it. The row changes nothing itself: it hands the whole rule object back through
 * onRemove, and the list then arrives without it.
 */
import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import type { TextKey } from '@/i18n/textKey';
import { useTranslation } from '@/i18n/useTranslation';
import { Pressable } from '@/platform/pressable';
import type { CustomRule } from '@/routing/preferences';
import { CRText } from '@/ui/CRText';
import { useRowStyle } from '@/ui/rowStyle';
import { useLargeText } from '@/ui/textScaling';

interface RuleRowProps {
  rule: CustomRule;
  first: boolean;
  last: boolean;
  onRemove: (rule: CustomRule) => void;
}

export const RuleRow = memo(function RuleRow({ rule, first, last, onRemove }: RuleRowProps) {
  const { t } = useTranslation();
  const { domain_suffix: domains, ip_cidr: ranges } = rule.match;
  // Only the first entry names the row: a rule for a.example and b.example shows a.example.
  // Domains go before address ranges, and a rule with neither gets the general word.
  const match = domains?.[0] ?? ranges?.[0] ?? t('routing.rule');
  // Two hooks are called inside this style array, so no early return may be placed above it; React
  // needs the same hooks on each render.
  return (
    <View style={[useRowStyle({ first, last }), styles.row, useLargeText() && styles.stacked]}>
      <CRText tone="primary" style={styles.text}>
        {`${match} · ${t(MODE_LABELS[rule.mode] ?? 'routing.viaVpnShort')}`}
      </CRText>
      <Pressable
        role="button"
        aria-label={`${t('routing.remove')}: ${match}`}
        hitSlop={10}
        onPress={() => onRemove(rule)}
        style={({ pressed }) => pressed && styles.pressed}
      >
        <CRText tone="danger" strong>
          {t('routing.remove')}
        </CRText>
      </Pressable>
    </View>
  );
});

/**
 * Modes without an entry, such as 'force', fall back to the VPN label in the row. The constant may
 * stand below the component because it is read only when a row renders.
 */
const MODE_LABELS: { readonly [mode in CustomRule['mode']]?: TextKey } = {
  bypass: 'routing.viaDirect',
  block: 'routing.viaBlock',
};

const styles = StyleSheet.create({
  row: { minHeight: 56, gap: 14, paddingVertical: 12, paddingHorizontal: 18 },
  stacked: { flexDirection: 'column', alignItems: 'flex-start', justifyContent: 'center' },
  // May get narrower than its longest word: names of hosts are long.
  text: { flexGrow: 1, flexShrink: 1, minWidth: 0, maxWidth: '100%' },
  pressed: { opacity: 0.72 },
});
