import { useEffect, useLayoutEffect, useRef, useState, type ComponentProps, type Ref } from 'react';
import { StyleSheet, Text as SystemText, TextInput as SystemTextInput, type TextStyle } from 'react-native';
import { useStore } from '@/tools/store';
import { fontStack } from '../fonts/index.web';
import { layoutDirection } from '../layoutDirection';
import { world } from '../simulated/world';
import { defaultFontScaleCap, scaledMeasures } from './scaling';

type TextProps = ComponentProps<typeof SystemText>;
export type TextInputProps = ComponentProps<typeof SystemTextInput> & { ref?: Ref<SystemTextInput> };
export type TextInputRef = SystemTextInput;

/** Browsers know neither the device's font families nor its font size, so both are worked out here. */
export function Text({
  style,
  maxFontSizeMultiplier,
  allowFontScaling,
  textBreakStrategy,
  adjustsFontSizeToFit = false,
  minimumFontScale = 0,
  ...props
}: TextProps) {
  const scale = useTextScale(allowFontScaling === false ? 1 : maxFontSizeMultiplier);
  // Balancing lets a text break that must stay on one line.
  const balanced = textBreakStrategy === 'balanced' && props.numberOfLines !== 1 && BALANCED;
  const { fit, ref } = useFit(adjustsFontSizeToFit, minimumFontScale, [props.children, scale].join());
  return <SystemText {...props} {...(ref && { ref })} style={[browserStyle(style, scale * fit), balanced]} />;
}

/** Makes a text of one line smaller until it fits, as a phone does. */
function useFit(enabled: boolean, least: number, text: string) {
  const ref = useRef<SystemText>(null);
  const [fit, setFit] = useState(1);
  const [hasFont, setHasFont] = useState(false);
  useEffect(() => {
    // The font may load after the text is drawn, and be wider than the one in its place.
    if (enabled) void document.fonts.ready.then(() => setHasFont(true));
  }, [enabled]);
  useLayoutEffect(() => {
    const element = ref.current as unknown as HTMLElement | null;
    if (!enabled || !element?.clientWidth) return;
    // Measured in fractions of a point: half a point too much already cuts off the last letters.
    const words = document.createRange();
    words.selectNodeContents(element);
    const ratio = element.getBoundingClientRect().width / words.getBoundingClientRect().width;
    if (ratio < 0.9999) setFit((before) => Math.max(least, before * ratio * 0.99));
  }, [enabled, least, text, fit, hasFont]);
  return { fit, ref: enabled ? ref : undefined };
}

export function TextInput({
  style,
  maxFontSizeMultiplier,
  allowFontScaling,
  submitBehavior,
  ...props
}: TextInputProps) {
  const scale = useTextScale(allowFontScaling === false ? 1 : maxFontSizeMultiplier);
  const growing = props.multiline && GROWING;
  const keepsFocus = submitBehavior === 'submit' && { blurOnSubmit: false };
  return (
    <SystemTextInput {...props} {...keepsFocus} style={[browserStyle(style, scale), NO_OUTLINE, growing]} />
  );
}

function useTextScale(cap: number | null | undefined): number {
  const general = useStore(defaultFontScaleCap);
  const fontScale = useStore(world.appearance, (settings) => settings.fontScale);
  return Math.min(fontScale, cap || general || Infinity);
}

function browserStyle(style: TextProps['style'], scale: number): TextStyle {
  const { fontFamily, includeFontPadding: _, ...rest } = StyleSheet.flatten(style) ?? {};
  const result: TextStyle = { ...rest, ...scaledMeasures(rest, scale) };
  // Without a size of its own a text takes the outer text's size and face.
  if (rest.fontSize !== undefined || fontFamily !== undefined) result.fontFamily = fontStack(fontFamily);
  // A phone aligns every text by the layout, a browser by the text's own script.
  if (layoutDirection.isRTL()) result.textAlign ??= 'right';
  return result;
}

const BALANCED = { textWrap: 'balance' } as TextStyle;
/** On a phone a field of several lines is as high as its text. */
const GROWING = { fieldSizing: 'content' } as TextStyle;
/** Fields show the focus by their border. */
const NO_OUTLINE = { outlineStyle: 'none' } as unknown as TextStyle;
