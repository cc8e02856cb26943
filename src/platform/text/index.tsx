import { use, type ComponentProps, type Ref } from 'react';
import {
  Dimensions,
  Text as SystemText,
  TextInput as SystemTextInput,
  unstable_TextAncestorContext,
} from 'react-native';
import { createStore, useStore } from '@/tools/store';
import { defaultFontScaleCap, scaledMeasures } from './scaling';

type TextProps = ComponentProps<typeof SystemText>;
export type TextInputProps = ComponentProps<typeof SystemTextInput> & { ref?: Ref<SystemTextInput> };
export type TextInputRef = SystemTextInput;

export function Text(props: TextProps) {
  // A text within another one takes over the size of that one.
  const isNested = use(unstable_TextAncestorContext);
  return <SystemText {...useFontScale(props, isNested ? undefined : SYSTEM_SIZE)} />;
}

export function TextInput(props: TextInputProps) {
  return <SystemTextInput {...useFontScale(props, SYSTEM_SIZE)} />;
}

/** The size of a text that names none. */
const SYSTEM_SIZE = { fontSize: 14 };

/**
 * Texts are enlarged here: the system caps only the letters, not the height of their lines, and from Android 14 on
 * enlarges large letters less than small ones.
 */
function useFontScale<P extends Pick<TextProps, 'style' | 'maxFontSizeMultiplier' | 'allowFontScaling'>>(
  { maxFontSizeMultiplier, ...props }: P,
  ownSize: typeof SYSTEM_SIZE | undefined,
) {
  const general = useStore(defaultFontScaleCap);
  const chosen = useStore(fontScale);
  if (chosen <= 1 || props.allowFontScaling === false) return props;
  const scale = Math.min(chosen, maxFontSizeMultiplier || general || Infinity);
  const style = [props.style, scaledMeasures([ownSize, props.style], scale)];
  return { ...props, allowFontScaling: false, style };
}

const fontScale = createStore(Dimensions.get('window').fontScale);
Dimensions.addEventListener('change', ({ window }) => fontScale.set(window.fontScale));
