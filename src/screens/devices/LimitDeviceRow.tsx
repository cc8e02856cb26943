/*
 * Draws one row of a device list: icon, name, a status line and a remove button. The row holds no
 * state and removes nothing itself; it passes its device to the caller's onRemove. Name, icon and
 * kind come from the shared display helpers, and the status wording depends on the kind.
 */
import { StyleSheet, View } from 'react-native';
import type { Device } from '@/core/records';
import { useTranslation } from '@/i18n/useTranslation';
import { Pressable } from '@/platform/pressable';
import { Text } from '@/platform/text';
import { CRText } from '@/ui/CRText';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { FONT_SCALE, Fonts, radius } from '@/ui/tokens';
import { appLastOnlineAt, appStatusText, subscriptionStatusText } from './deviceActivity';
import { deviceDisplayIcon, deviceDisplayName, deviceKind } from './deviceDisplay';
import { rowFrame } from '@/ui/rowFrame';

interface LimitDeviceRowProps {
  device: Device;
  isThisPhone: boolean;
  /** No divider below. */
  last: boolean;
  /**
   * Blocks only the remove button; the texts keep their look.
   */
  disabled: boolean;
  onRemove: (device: Device) => void;
}

/** A device that holds one of the slots, and the way to free it. */
export function LimitDeviceRow({ device, isThisPhone, last, disabled, onRemove }: LimitDeviceRowProps) {
  const { t } = useTranslation();
  const { ink, inkSoft, danger, dangerWash, line } = useRedesignTokens();
  // The translated text is handed over as the name for a device without one.
  const name = deviceDisplayName(device, t('devices.unnamedAccess'));
  // This phone is checked first, so it is labelled as such whatever its kind. A subscription link
  // has only lastSeenAt to go by, while an app device also has an online flag. The strict
  // comparison makes a missing flag count as offline, and lastSeenAt steps in when there is no
  // last online time.
  const status = isThisPhone
    ? t('deviceLimit.thisPhone')
    : deviceKind(device) === 'subscription'
      ? subscriptionStatusText(device.lastSeenAt, t)
      : appStatusText(device.isOnline === true, appLastOnlineAt(device) ?? device.lastSeenAt, t);
  // This phone gets no remove button, so a user can't drop the device in hand from its own row.
  // The spoken label includes the name, because the visible word is the same in every row.
  // Disabled dimming (0.5) takes precedence over pressed dimming (0.7).
  return (
    <View style={[rowFrame.row, { borderBottomColor: line }, last && rowFrame.last]}>
      <SvgIcon name={deviceDisplayIcon(device)} size={22} color={inkSoft} />
      <View style={styles.texts}>
        <Text numberOfLines={2} maxFontSizeMultiplier={FONT_SCALE.row} style={[styles.name, { color: ink }]}>
          {name}
        </Text>
        <CRText numberOfLines={2} style={styles.status}>
          {status}
        </CRText>
      </View>
      {isThisPhone ? null : (
        <Pressable
          role="button"
          aria-label={t('deviceLimit.removeNamed', { name })}
          aria-disabled={disabled}
          disabled={disabled}
          onPress={() => onRemove(device)}
          style={({ pressed }) => [
            styles.remove,
            { backgroundColor: dangerWash, opacity: disabled ? 0.5 : pressed ? 0.7 : 1 },
          ]}
        >
          <Text maxFontSizeMultiplier={FONT_SCALE.dense} style={[styles.removeText, { color: danger }]}>
            {t('deviceLimit.removeAction')}
          </Text>
        </Pressable>
      )}
    </View>
  );
}

/**
 * The text column takes the width that the button leaves, and the minimum height of 44 keeps the
 * small label easy to hit.
 */
const styles = StyleSheet.create({
  texts: { flex: 1, gap: 2 },
  name: { fontSize: 15, lineHeight: 20, fontWeight: '600', fontFamily: Fonts.bodyMedium },
  status: { fontSize: 13, lineHeight: 17 },
  remove: {
    minHeight: 44,
    justifyContent: 'center',
    paddingHorizontal: 10,
    borderRadius: radius.md,
  },
  removeText: { fontSize: 14, lineHeight: 18, fontWeight: '600', fontFamily: Fonts.bodySemibold },
});
