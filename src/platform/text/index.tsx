import { use, type ComponentProps, type Ref } from 'react';
import { Text as SystemText, TextInput as SystemTextInput, unstable_TextAncestorContext } from 'react-native';
import { useStore } from '@/tools/store';
import { defaultFontScaleCap } from './scaling';

type TextProps = ComponentProps<typeof SystemText>;
export type TextInputProps = ComponentProps<typeof SystemTextInput> & { ref?: Ref<SystemTextInput> };
export type TextInputRef = SystemTextInput;

/** React's own default properties no longer reach function components, so the cap is set here. */
export function Text({ maxFontSizeMultiplier, ...props }: TextProps) {
  const cap = useStore(defaultFontScaleCap);
  // A text within another one keeps the outer one's cap.
  const nested = use(unstable_TextAncestorContext);
  return (
    <SystemText {...props} maxFontSizeMultiplier={maxFontSizeMultiplier ?? (nested ? undefined : cap)} />
  );
}

export function TextInput({ maxFontSizeMultiplier, ...props }: TextInputProps) {
  const cap = useStore(defaultFontScaleCap);
  return <SystemTextInput {...props} maxFontSizeMultiplier={maxFontSizeMultiplier ?? cap} />;
}
