import type { ComponentProps, Ref } from 'react';
import { StyleSheet, Text as SystemText, TextInput as SystemTextInput, type TextStyle } from 'react-native';
import { useStore } from '@/tools/store';
import { fontStack } from '../fonts/index.web';
import { layoutDirection } from '../layoutDirection';
import { world } from '../simulated/world';
import { defaultFontScaleCap } from './scaling';

export type TextProps = ComponentProps<typeof SystemText>;
export type TextInputProps = ComponentProps<typeof SystemTextInput> & { ref?: Ref<SystemTextInput> };
export type TextInputRef = SystemTextInput;

/** Browsers know neither the device's font families nor its font size, so both are worked out here. */
export function Text({
  style,
  maxFontSizeMultiplier,
  allowFontScaling,
  textBreakStrategy,
  ...props
}: TextProps) {
  const scale = useTextScale(allowFontScaling === false ? 1 : maxFontSizeMultiplier);
  const balanced = textBreakStrategy === 'balanced' && BALANCED;
  return <SystemText {...props} style={[browserStyle(style, scale), balanced]} />;
}

export function TextInput({ style, maxFontSizeMultiplier, allowFontScaling, ...props }: TextInputProps) {
  const scale = useTextScale(allowFontScaling === false ? 1 : maxFontSizeMultiplier);
  const growing = props.multiline && GROWING;
  return <SystemTextInput {...props} style={[browserStyle(style, scale), NO_OUTLINE, growing]} />;
}

function useTextScale(cap: number | null | undefined): number {
  const general = useStore(defaultFontScaleCap);
  const fontScale = useStore(world.appearance, (settings) => settings.fontScale);
  return Math.min(fontScale, cap || general || Infinity);
}

function browserStyle(style: TextProps['style'], scale: number): TextStyle {
  const {
    fontFamily,
    fontSize,
    lineHeight,
    letterSpacing,
    includeFontPadding: _,
    ...rest
  } = StyleSheet.flatten(style) ?? {};
  const result: TextStyle = rest;
  // Without a size of its own a text takes the outer text's size and face.
  if (fontSize !== undefined || fontFamily !== undefined) result.fontFamily = fontStack(fontFamily);
  if (fontSize !== undefined) result.fontSize = fontSize * scale;
  if (lineHeight !== undefined) result.lineHeight = lineHeight * scale;
  if (letterSpacing !== undefined) result.letterSpacing = letterSpacing * scale;
  // A phone aligns every text by the layout, a browser by the text's own script.
  if (layoutDirection.isRTL()) result.textAlign ??= 'right';
  return result;
}

const BALANCED = { textWrap: 'balance' } as TextStyle;
/** On a phone a field of several lines is as high as its text. */
const GROWING = { fieldSizing: 'content' } as TextStyle;
/** Fields show the focus by their border. */
const NO_OUTLINE = { outlineStyle: 'none' } as unknown as TextStyle;
