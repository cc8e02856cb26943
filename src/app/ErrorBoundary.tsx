import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { Pressable } from '@/platform/pressable';
import { Text } from '@/platform/text';
import { reviveMountedQueries, wipeQueryCache } from '@/queries/queryClient';
import { CrashBoundary } from '@/screens/shared/CrashBoundary';
import { useTheme } from '@/ui/theme';
import { Fonts, radius, sizes } from '@/ui/tokens';
import { BootSplashGate } from './BootSplashGate';

/** Shows a way out when drawing the interface fails. The tunnel runs outside of it and stays up. */
export function ErrorBoundary({ children }: { children: ReactNode }) {
  const reload = (onReset: () => void) => () => {
    // The stored cache may hold the answer that couldn't be drawn, and would bring it back at every start for a day.
    void wipeQueryCache();
    reviveMountedQueries();
    onReset();
  };
  return (
    <CrashBoundary renderFallback={(onReset) => <ErrorFallback onReset={reload(onReset)} />}>
      {children}
    </CrashBoundary>
  );
}

function ErrorFallback({ onReset }: { onReset: () => void }) {
  const { theme } = useTheme();
  const { t } = useTranslation();
  return (
    <ScrollView style={{ backgroundColor: theme.background }} contentContainerStyle={styles.screen}>
      {/* When the first drawing fails, the usual gate is gone, and the start picture would stay. */}
      <BootSplashGate />
      <View style={styles.column}>
        <Text aria-hidden style={[styles.sign, { color: theme.textPrimary }]}>
          ⚠️
        </Text>
        <Text role="heading" style={[styles.title, { color: theme.textPrimary }]}>
          {t('errorBoundary.title')}
        </Text>
        <Text style={[styles.message, { color: theme.textSecondary }]}>{t('errorBoundary.message')}</Text>
        <Pressable
          role="button"
          aria-label={t('errorBoundary.reload')}
          onPress={onReset}
          style={({ pressed }) => [
            styles.button,
            { backgroundColor: theme.primary, opacity: pressed ? 0.9 : 1 },
          ]}
        >
          <Text style={[styles.buttonText, { color: theme.textInverse }]}>{t('errorBoundary.reload')}</Text>
        </Pressable>
      </View>
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  screen: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', padding: 24 },
  column: { width: '100%', maxWidth: 300, alignItems: 'center', gap: 12 },
  sign: { fontSize: 48, lineHeight: 60 },
  title: {
    fontSize: 22,
    lineHeight: 28,
    fontWeight: '700',
    fontFamily: Fonts.displayBold,
    textAlign: 'center',
  },
  message: { fontSize: 15, lineHeight: 22, fontFamily: Fonts.body, textAlign: 'center' },
  button: {
    minHeight: sizes.buttonHeightMedium,
    marginTop: 12,
    paddingHorizontal: 28,
    paddingVertical: 12,
    borderRadius: radius.md,
    alignItems: 'center',
    justifyContent: 'center',
  },
  buttonText: { fontSize: 16, lineHeight: 22, fontWeight: '700', fontFamily: Fonts.bodySemibold },
});
