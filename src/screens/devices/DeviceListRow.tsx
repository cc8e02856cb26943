/*
 * Draws one device as a pressable row with icon, name, model and status, and hands the whole
 * record back when pressed. It keeps no state: the caller decides what counts as online and how
 * the status reads, while titlesOf settles the two name lines so that the model isn't shown twice.
 * The same strings also make up the label for screen readers.
 */
import { StyleSheet, View } from 'react-native';
import type { Device } from '@/core/records';
import { useTranslation } from '@/i18n/useTranslation';
import { Pressable } from '@/platform/pressable';
import { Text } from '@/platform/text';
import { CRChip } from '@/ui/CRChip';
import { CRText } from '@/ui/CRText';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { FONT_SCALE, Fonts } from '@/ui/tokens';
import { deviceDisplayIcon, deviceDisplayName } from './deviceDisplay';
import { rowFrame } from '@/ui/rowFrame';

interface DeviceListRowProps {
  device: Device;
  isCurrent: boolean;
  /** Null for a client that only fetches the subscription link. */
  online: boolean | null;
  /**
   * Shown as it stands, so it has to arrive translated.
   */
  statusText: string;
  /** No divider below. */
  last: boolean;
  onPress: (device: Device) => void;
}

/** One device of the list; a press opens its own page. */
export function DeviceListRow({ device, isCurrent, online, statusText, last, onPress }: DeviceListRowProps) {
  const { t } = useTranslation();
  const { ink, inkSoft, inkDim, good, card, line } = useRedesignTokens();
  const { name, model } = titlesOf(device, t('devices.unnamedAccess'));
  // Empty for other devices, which both drops it from the joined label and hides the chip.
  const thisDevice = isCurrent ? t('common.thisDevice') : '';
  // The label joins the parts that aren't empty, so a missing model leaves no stray comma. For the
  // dot and the status colour, null and false look alike: neither counts as online.
  return (
    <Pressable
      role="button"
      aria-label={[name, thisDevice, model, statusText].filter(Boolean).join(', ')}
      onPress={() => onPress(device)}
      style={({ pressed }) => [
        rowFrame.row,
        { borderBottomColor: line },
        last && rowFrame.last,
        pressed && rowFrame.pressed,
      ]}
    >
      <View style={styles.icon}>
        <SvgIcon name={deviceDisplayIcon(device)} size={22} color={inkSoft} />
        {online ? <View style={[styles.dot, { backgroundColor: good, borderColor: card }]} /> : null}
      </View>
      <View style={styles.texts}>
        <View style={styles.title}>
          <Text
            numberOfLines={2}
            maxFontSizeMultiplier={FONT_SCALE.row}
            style={[styles.name, { color: ink }]}
          >
            {name}
          </Text>
          {thisDevice ? <CRChip tone="accent">{thisDevice}</CRChip> : null}
        </View>
        {model ? (
          <CRText style={styles.note} numberOfLines={1}>
            {model}
          </CRText>
        ) : null}
        <CRText tone={online ? 'success' : 'secondary'} style={styles.note}>
          {statusText}
        </CRText>
      </View>
      <SvgIcon name="chevron-right" size={18} color={inkDim} />
    </Pressable>
  );
}

/**
 * Matches a platform in brackets at the very end, in upper or lower case. "Pixel 9 (Android)"
 * loses its ending; "Pixel 9 (work)" doesn't match.
 */
const PLATFORM_SUFFIX = /\s\((ios|android|macos|windows)\)$/i;

/** The name, and the model below it where that says more. */
function titlesOf(device: Device, fallback: string) {
  const full = deviceDisplayName(device, fallback);
  const short = full.replace(PLATFORM_SUFFIX, '');
  const model = device.modelName?.trim();
  // The platform is cut off only where the rest is exactly the model. "Pixel 9 (Android)" with the
  // model "Pixel 9" becomes "Pixel 9" with no second line, while "Dad (iOS)" with the model
  // "iPhone 15" keeps its full name and shows the model below.
  const name = short === model ? short : full;
  return { name, model: model === name ? undefined : model };
}

/**
 * The dot's border takes the card's colour to set it off from the icon, and end instead of right
 * mirrors it in right-to-left layouts.
 */
const styles = StyleSheet.create({
  icon: { width: 26, alignItems: 'center' },
  dot: {
    position: 'absolute',
    end: -1,
    bottom: -2,
    width: 11,
    height: 11,
    borderRadius: 6,
    borderWidth: 2,
  },
  texts: { flex: 1, gap: 2 },
  title: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 8, rowGap: 4 },
  name: { flexShrink: 1, fontSize: 15, lineHeight: 20, fontWeight: '600', fontFamily: Fonts.bodyMedium },
  note: { fontSize: 13, lineHeight: 17 },
});
