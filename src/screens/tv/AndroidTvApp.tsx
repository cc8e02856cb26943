import { ScrollView, StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { useAuth } from '@/session/useAuth';
import { BrandAppIcon } from '@/ui/BrandAppIcon';
import { useTheme } from '@/ui/tokens';
import { TvSession } from './TvSession';
import { TvSignIn } from './TvSignIn';
import { TvText } from './TvText';
import { TvUpdate } from './TvUpdate';

/** The whole interface on a TV, in the place of the phone's screens. */
export function AndroidTvApp() {
  const { theme } = useTheme();
  return (
    <ScrollView
      style={{ backgroundColor: theme.backgroundSecondary }}
      contentContainerStyle={styles.page}
      showsVerticalScrollIndicator={false}
      // What gets the focus is scrolled in by this much more, away from the edge.
      fadingEdgeLength={48}
    >
      <View style={styles.content}>
        <View style={styles.brand}>
          <BrandAppIcon size={40} />
          <TvText kind="heading" style={styles.wordmark}>
            Corvath VPN
          </TvText>
          <TvText kind="label" tone="secondary">
            Android TV
          </TvText>
        </View>
        <TvUpdate />
        <View style={styles.main}>
          <Content />
        </View>
      </View>
    </ScrollView>
  );
}

function Content() {
  const { t } = useTranslation();
  const { authHydrating, isAuthenticated, isGuestMode, userRole, user } = useAuth();
  if (authHydrating) return <TvText>{t('common.loading')}</TvText>;
  // The guest account that every device starts with is of no use on a TV: nobody could pay for it there.
  const hasAccount = isAuthenticated && (userRole === 'child' || !isGuestMode);
  return hasAccount ? <TvSession key={user?.id ?? 'session'} /> : <TvSignIn />;
}

const styles = StyleSheet.create({
  // Some sets cut off the edges of the picture.
  page: { flexGrow: 1, alignItems: 'center', paddingHorizontal: 48, paddingVertical: 27 },
  content: { flexGrow: 1, width: '100%', maxWidth: 1280, gap: 16 },
  brand: { flexDirection: 'row', alignItems: 'center', gap: 14 },
  wordmark: { flex: 1 },
  main: { flexGrow: 1, justifyContent: 'center' },
});
