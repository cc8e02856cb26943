import { cloneElement, type ReactElement, type ReactNode } from 'react';
import { ScrollView, StyleSheet, View, type RefreshControlProps } from 'react-native';
import { KeyboardRoom } from '@/platform/keyboard';
import { useSafeAreaInsets } from '@/platform/safeArea';
import { StatusBar } from '@/platform/statusBar';
import { CRPageHeader } from './CRPageHeader';
import { CR_PAGE_TOP_OFFSET, useRedesignTokens } from './redesign';
import { layout } from './tokens';
import { useWideLayout } from './useWideLayout';

interface CRTabScreenProps {
  eyebrow?: string;
  title: string;
  /** Beside the title. */
  right?: ReactNode;
  children: ReactNode;
  /** The one of `@/platform/refreshControl`, which works in the browser too. */
  refreshControl?: ReactElement<RefreshControlProps>;
  /** Toasts and dialogs. */
  overlay?: ReactNode;
  /** For tabs that may ask for a text. */
  keyboardAware?: boolean;
}

/** The frame of a tab: a scrolling column that ends above the tab bar, which floats over it. */
export function CRTabScreen(props: CRTabScreenProps) {
  const { eyebrow, title, right, children, refreshControl, overlay, keyboardAware = false } = props;
  const { paper, isDark } = useRedesignTokens();
  const { top, bottom } = useSafeAreaInsets();
  const { contentStyle } = useWideLayout();
  return (
    <View style={[styles.page, { backgroundColor: paper }]}>
      <StatusBar
        translucent
        backgroundColor="transparent"
        barStyle={isDark ? 'light-content' : 'dark-content'}
      />
      <KeyboardRoom enabled={keyboardAware} style={styles.fill}>
        <ScrollView
          showsVerticalScrollIndicator={false}
          keyboardShouldPersistTaps="handled"
          // The page begins behind the status bar, which would hide the refresh wheel.
          refreshControl={refreshControl && cloneElement(refreshControl, { progressViewOffset: top })}
          contentContainerStyle={[
            styles.column,
            { paddingTop: top + CR_PAGE_TOP_OFFSET, paddingBottom: bottom + 110 },
            contentStyle,
          ]}
        >
          <CRPageHeader
            eyebrow={eyebrow}
            title={title}
            right={right}
            style={[styles.header, !eyebrow && styles.alone]}
          />
          {children}
        </ScrollView>
      </KeyboardRoom>
      {overlay}
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1 },
  fill: { flex: 1 },
  column: { paddingHorizontal: layout.screenPaddingH, gap: 12 },
  header: { marginBottom: 0 },
  // Puts a title without an eyebrow as low as the titles of tabs that have one.
  alone: { marginTop: 18 },
});
