/*
 * Draws the small pieces that an in-app message is put together from: two kinds of button, an icon
 * and a picture. Colours come from the redesign tokens at render time, and the shared styles at
 * the end hold what doesn't depend on props. What a press does is up to the caller. The picture
 * alone keeps state of its own, namely the address that failed last.
 */
import { useState } from 'react';
import { Image, StyleSheet, View, type StyleProp, type ViewStyle } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { Pressable } from '@/platform/pressable';
import { Text } from '@/platform/text';
import { CRText } from '@/ui/CRText';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon, type IconName } from '@/ui/SvgIcon';
import { useStillValue } from '@/ui/useStillValue';

interface CloseButtonProps {
  onPress: () => void;
  size?: number;
  style?: StyleProp<ViewStyle>;
}

/**
 * The caller's style comes after the size and colour, so it can override them, and the pressed
 * opacity comes last so that it still shows. At the default size of 26 the touch area adds 10 on
 * each side, which makes 46 by 46 to hit.
 */
export function CloseButton({ onPress, size = 26, style }: CloseButtonProps) {
  const { t } = useTranslation();
  const { sunken, inkSoft } = useRedesignTokens();
  return (
    <Pressable
      role="button"
      aria-label={t('common.close')}
      hitSlop={TOUCH_AREA}
      onPress={onPress}
      style={({ pressed }) => [
        styles.centred,
        { width: size, height: size, borderRadius: size / 2, backgroundColor: sunken },
        style,
        pressed && styles.pressed,
      ]}
    >
      <SvgIcon name="x" size={size < 40 ? 14 : 18} color={inkSoft} />
    </Pressable>
  );
}

const TOUCH_AREA = { top: 10, right: 10, bottom: 10, left: 10 };

interface TextButtonProps {
  title: string;
  onPress: () => void;
  tone?: 'accent' | 'secondary';
  style?: StyleProp<ViewStyle>;
}

export function TextButton({ title, onPress, tone = 'secondary', style }: TextButtonProps) {
  return (
    <Pressable
      role="button"
      onPress={onPress}
      style={({ pressed }) => [styles.textButton, style, pressed && styles.pressed]}
    >
      <CRText strong tone={tone}>
        {title}
      </CRText>
    </Pressable>
  );
}

interface MessageIconProps {
  /** What the service chose, an emoji as a rule; empty for the drawn icon. */
  text: string;
  name: IconName;
  size: number;
}

/**
 * A size of 50 gives a corner radius of 16, a font size of 25 and a line height of 34. Font
 * scaling is off because the box has a fixed size, which enlarged text would outgrow.
 */
export function MessageIcon({ text, name, size }: MessageIconProps) {
  const { accentWash, accentInk } = useRedesignTokens();
  return (
    <View
      aria-hidden
      style={[
        styles.centred,
        { width: size, height: size, borderRadius: size * 0.32, backgroundColor: accentWash },
      ]}
    >
      {text ? (
        <Text
          numberOfLines={1}
          allowFontScaling={false}
          style={{ fontSize: size * 0.5, lineHeight: size * 0.68, color: accentInk }}
        >
          {text}
        </Text>
      ) : (
        <SvgIcon name={name} size={Math.round(size * 0.5)} color={accentInk} />
      )}
    </View>
  );
}

interface MessageImageProps {
  url: string;
  height: number;
  /** Without a label the picture only decorates, and a screen reader leaves it out. */
  label?: string;
  /** What stands below the picture mustn't move while the user looks at the page. */
  onPage?: boolean;
}

/** A picture that can't be loaded leaves no hole; on a page, from the next look on. */
export function MessageImage({ url, height, label, onPage }: MessageImageProps) {
  const { sunken } = useRedesignTokens();
  // Keeps the address and not a flag, so a new url gets its own attempt without a reset.
  const [failedUrl, setFailedUrl] = useState<string | null>(null);
  const hasFailed = failedUrl === url;
  const hadFailed = useStillValue(hasFailed);
  // The hooks have to run before this return. An empty url draws nothing at all.
  if (!url || (onPage ? hadFailed : hasFailed)) return null;
  return (
    <Image
      source={{ uri: url }}
      resizeMode="cover"
      role={label ? 'img' : undefined}
      aria-label={label}
      aria-hidden={!label}
      onError={() => setFailedUrl(url)}
      style={[styles.image, { height, backgroundColor: sunken }]}
    />
  );
}

const styles = StyleSheet.create({
  centred: { alignItems: 'center', justifyContent: 'center' },
  pressed: { opacity: 0.7 },
  textButton: { minHeight: 44, maxWidth: '100%', justifyContent: 'center' },
  image: { width: '100%', borderRadius: 14 },
});
