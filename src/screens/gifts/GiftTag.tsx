/*
 * Draws the code of a bought gift and, while the gift is ready, offers to copy or share it.
 * Copying goes through `useCopy`, which turns the button into a confirmation for a moment; sharing
 * builds a message from the days, the code and a link if there is one. A redeemed gift keeps its
 * code in view but loses the buttons and the tap on the code.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import type { GiftOrder } from '@/api/commerceRecords';
import { useTranslation } from '@/i18n/useTranslation';
import { copyText } from '@/platform/clipboard';
import { LeftToRight } from '@/platform/layoutDirection';
import { shareText } from '@/platform/share';
import { Text } from '@/platform/text';
import { CRButton } from '@/ui/CRButton';
import { CRChip } from '@/ui/CRChip';
import { CREyebrow } from '@/ui/CREyebrow';
import { triggerHaptic } from '@/ui/haptics';
import { useRedesignTokens } from '@/ui/redesign';
import { FONT_SCALE, Fonts, radius } from '@/ui/tokens';

const COPIED_MS = 1800;

interface GiftTagProps {
  order: GiftOrder;
  code: string;
  /**
   * False stands for redeemed: the chip below knows no third status, so other orders must not get
   * here.
   */
  isReady: boolean;
}

/** The tag on the present: its code, and the ways to hand it over. */
export function GiftTag({ order, code, isReady }: GiftTagProps) {
  const { t } = useTranslation();
  const { accent, card, ink, lineStrong } = useRedesignTokens();
  const { isCopied, copy } = useCopy(code);

  const share = () => {
    // The share link wins; the deep link steps in when the former is null or undefined. With
    // neither, the message carries just the code.
    const link = order.shareUrl ?? order.deepLink;
    const { days } = order;
    const message = link
      ? t('gifts.shareMessageWithLink', { days, code, link })
      : t('gifts.shareMessage', { days, code });
    // A share that rejects is passed over silently, as the tag with its code stays on the screen.
    shareText({ title: t('gifts.shareTitle'), message, url: link }).catch(() => undefined);
  };

  return (
    <View style={[styles.tag, { backgroundColor: card, borderColor: isReady ? accent : lineStrong }]}>
      <View style={styles.caption}>
        <CREyebrow>{t('gifts.giftCode')}</CREyebrow>
        <CRChip tone={isReady ? 'accent' : 'good'}>
          {t(`gifts.orderStatus.${isReady ? 'ready' : 'redeemed'}`)}
        </CRChip>
      </View>
      <LeftToRight>
        <Text
          selectable
          maxFontSizeMultiplier={FONT_SCALE.display}
          textBreakStrategy="balanced"
          style={[styles.code, { color: ink }]}
          onPress={isReady ? copy : undefined}
        >
          {code}
        </Text>
      </LeftToRight>
      {isReady ? (
        <View style={styles.actions}>
          <CRButton
            kind="soft"
            icon={isCopied ? 'check' : 'copy'}
            title={t(isCopied ? 'common.copied' : 'gifts.copyCode')}
            onPress={copy}
            style={styles.action}
          />
          <CRButton icon="send" title={t('gifts.share')} onPress={share} style={styles.action} />
        </View>
      ) : null}
    </View>
  );
}

function useCopy(code: string) {
  const [isCopied, setCopied] = useState(false);
  // Depends on `isCopied` alone, so a second tap within the time changes nothing: after taps at 0
  // and 1000 ms the label returns at 1800 ms.
  useEffect(() => {
    if (!isCopied) return;
    const timer = setTimeout(() => setCopied(false), COPIED_MS);
    return () => clearTimeout(timer);
  }, [isCopied]);
  // The haptic and the confirmation wait for the clipboard; when copying fails, neither happens.
  const copy = async () => {
    await copyText(code);
    triggerHaptic('selection');
    setCopied(true);
  };
  // A code that can't be copied can still be selected by hand.
  return { isCopied, copy: () => void copy().catch(() => undefined) };
}

const styles = StyleSheet.create({
  tag: { gap: 16, padding: 14, borderRadius: radius.lg, borderWidth: 1.5, borderStyle: 'dashed' },
  caption: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 12 },
  code: { fontSize: 19, lineHeight: 28, fontFamily: Fonts.monoBold, textAlign: 'center' },
  // Longer words than the English ones take a line each.
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: 10 },
  action: { flexGrow: 1 },
});
