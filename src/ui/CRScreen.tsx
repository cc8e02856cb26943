import { createContext, use, useRef, type ReactElement, type ReactNode } from 'react';
import {
  ScrollView,
  StyleSheet,
  View,
  type RefreshControlProps,
  type StyleProp,
  type ViewStyle,
} from 'react-native';
import { DISMISS_ON_DRAG, KeyboardRoom, useKeyboardShown } from '@/platform/keyboard';
import { useSafeAreaInsets } from '@/platform/safeArea';
import { Dock } from './Dock';
import { PageFrame } from './PageFrame';
import { layout } from './tokens';
import { useWideLayout } from './useWideLayout';

interface CRScreenProps {
  children?: ReactNode;
  scroll?: boolean;
  /** Extra space below the content. */
  bottomInset?: number;
  contentStyle?: StyleProp<ViewStyle>;
  /** The one of `@/platform/refreshControl`, which works in the browser too. */
  refreshControl?: ReactElement<RefreshControlProps>;
  keyboardAware?: boolean;
  /** Stays in sight below the scrolled content: what the page is there to do. */
  dock?: ReactNode;
  onDockLayout?: (height: number) => void;
}

type PageEnd = 'top' | 'bottom';

const ScrollPage = createContext<(to: PageEnd) => void>(() => undefined);

/** For what appears at one end of the page, perhaps out of sight. */
export const useScrollPage = () => use(ScrollPage);

/** The frame of a full page: background, safe area, and a content column that stays readable on wide windows. */
export function CRScreen(props: CRScreenProps) {
  const {
    children,
    scroll = true,
    bottomInset = 0,
    contentStyle,
    refreshControl,
    keyboardAware = false,
    dock,
    onDockLayout,
  } = props;
  const insets = useSafeAreaInsets();
  const wide = useWideLayout();
  const isTyping = useKeyboardShown();
  // The system's own edge lies behind the keyboard.
  const edge = keyboardAware && isTyping ? 0 : insets.bottom;
  const scroller = useRef<ScrollView>(null);
  const scrollPage = (to: PageEnd) =>
    to === 'top' ? scroller.current?.scrollTo({ y: 0 }) : scroller.current?.scrollToEnd();
  const content = [
    styles.content,
    { paddingBottom: (dock ? 24 : Math.max(edge, 12)) + bottomInset },
    wide.contentStyle,
    contentStyle,
  ];
  return (
    <PageFrame>
      {/* The window reaches under the system bars, and such a window keeps its height behind the keyboard. */}
      <KeyboardRoom enabled={keyboardAware} style={styles.fill}>
        {scroll ? (
          <ScrollView
            ref={scroller}
            style={styles.fill}
            contentContainerStyle={content}
            refreshControl={refreshControl}
            showsVerticalScrollIndicator={false}
            keyboardShouldPersistTaps="handled"
            keyboardDismissMode={keyboardAware ? DISMISS_ON_DRAG : 'none'}
          >
            <ScrollPage value={scrollPage}>{children}</ScrollPage>
          </ScrollView>
        ) : (
          <View style={[styles.fill, content]}>{children}</View>
        )}
        {dock ? (
          <Dock aboveKeyboard={keyboardAware && isTyping} onHeight={onDockLayout}>
            {dock}
          </Dock>
        ) : null}
      </KeyboardRoom>
    </PageFrame>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  content: { paddingHorizontal: layout.screenPaddingH, paddingTop: 8, gap: 16 },
});
