import type { ReactElement, ReactNode } from 'react';
import { StyleSheet, View, type ScrollViewProps } from 'react-native';
import { DISMISS_ON_DRAG, KeyboardRoom, useKeyboardShown } from '@/platform/keyboard';
import { useSafeAreaInsets } from '@/platform/safeArea';
import { Dock } from './Dock';
import { PageFrame } from './PageFrame';
import { layout } from './tokens';
import { useWideLayout } from './useWideLayout';

type ListProps = Pick<
  ScrollViewProps,
  | 'contentContainerStyle'
  | 'keyboardDismissMode'
  | 'keyboardShouldPersistTaps'
  | 'showsVerticalScrollIndicator'
>;

interface CRListScreenProps {
  /** What stays above the list: the top bar, a search box. */
  head: ReactNode;
  /** Draws the list with the given properties; null where there is nothing to list. */
  children: (list: ListProps) => ReactElement | null;
  /** In the dock below the list, above the keyboard. */
  foot?: ReactNode;
  /** Toasts and sheets. */
  overlay?: ReactNode;
  keyboardAware?: boolean;
}

/** The frame of a full page whose body is a long list, which draws only the rows in sight. */
export function CRListScreen({ head, children, foot, overlay, keyboardAware = false }: CRListScreenProps) {
  const insets = useSafeAreaInsets();
  const wide = useWideLayout();
  const isTyping = useKeyboardShown();
  const aboveKeyboard = keyboardAware && isTyping;
  const edge = aboveKeyboard ? 8 : Math.max(insets.bottom, 12);
  return (
    <PageFrame>
      <KeyboardRoom enabled={keyboardAware} style={styles.fill}>
        <View style={[styles.head, wide.contentStyle]}>{head}</View>
        {/* Without a list the dock stays below all the same. */}
        <View style={styles.fill}>
          {children({
            contentContainerStyle: [styles.list, { paddingBottom: foot ? 24 : edge + 16 }, wide.contentStyle],
            keyboardDismissMode: DISMISS_ON_DRAG,
            keyboardShouldPersistTaps: 'handled',
            showsVerticalScrollIndicator: false,
          })}
        </View>
        {foot ? <Dock aboveKeyboard={aboveKeyboard}>{foot}</Dock> : null}
      </KeyboardRoom>
      {overlay}
    </PageFrame>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  head: { paddingHorizontal: layout.screenPaddingH, paddingTop: 8, paddingBottom: 8, gap: 14 },
  list: { paddingHorizontal: layout.screenPaddingH },
});
