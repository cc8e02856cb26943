/*
 * Draws the home tab's header and toggle with neutral texts and no working controls. It uses the
 * same layout hooks, header and panel components as the real tab, so that the toggle doesn't jump
 * when the tab takes over. If loading goes on for longer than a second, the texts give way to a
 * request to wait and a spinner.
 */
import { useEffect, useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { useSafeAreaInsets } from '@/platform/safeArea';
import { StatusBar } from '@/platform/statusBar';
import { CR_PAGE_TOP_OFFSET, useRedesignTokens } from '@/ui/redesign';
import { HomeConnectionHeader } from './HomeConnectionHeader';
import { HomeConnectionPanel } from './HomeConnectionPanel';
import { homePanes, useHomeConnectionLayout, useHomeSides } from './useHomeConnectionLayout';

const SLOW_AFTER_MS = 1000;

interface HomeConnectionPreviewProps {
  /** The tab's code is being loaded. When that takes long, the picture asks the user to wait. */
  isLoading?: boolean;
}

/** A picture of the home tab, shown until the tab itself can take its place. */
export function HomeConnectionPreview({ isLoading = false }: HomeConnectionPreviewProps) {
  // Turns true only through the timer below, so a quick load never shows the request to wait.
  const [isSlow, setSlow] = useState(false);
  useEffect(() => {
    // Without isLoading no timer starts, and the picture keeps its first texts.
    if (!isLoading) return;
    const timer = setTimeout(() => setSlow(true), SLOW_AFTER_MS);
    // Stops the timer when loading ends or the picture is removed: after a load of 400 ms the
    // remaining 600 ms are dropped and nothing changes on screen.
    return () => clearTimeout(timer);
  }, [isLoading]);
  const { paper, inkDim, isDark } = useRedesignTokens();
  const { t } = useTranslation();
  // The bottom inset enters the padding twice, the second time as at least 8: an inset of 24 gives
  // 24 + 24 plus bottomPadding, an inset of 0 gives 0 + 8 plus bottomPadding.
  const insets = useSafeAreaInsets();
  const sides = useHomeSides();
  const { twoPanes, isLow, toggleWidth, contentMaxWidth, bottomPadding } = useHomeConnectionLayout();
  return (
    <View
      aria-hidden
      style={[styles.screen, { backgroundColor: paper, paddingTop: insets.top + CR_PAGE_TOP_OFFSET }]}
    >
      <StatusBar
        translucent
        backgroundColor="transparent"
        barStyle={isDark ? 'light-content' : 'dark-content'}
      />
      <View
        style={[
          styles.content,
          {
            maxWidth: contentMaxWidth,
            ...sides,
            paddingBottom: insets.bottom + Math.max(insets.bottom, 8) + bottomPadding,
          },
        ]}
      >
        <View style={twoPanes && homePanes.row}>
          <View style={twoPanes && [homePanes.first, styles.whole]}>
            <HomeConnectionHeader isLow={isLow} title={t('home.greetingNoName')} />
            <HomeConnectionPanel
              wide={twoPanes}
              status={isSlow ? t('common.wait') : 'VPN'}
              dotColor={inkDim}
              subtitle={isSlow ? '' : t('home.chooseLocationBelow')}
              clock={isSlow ? <ActivityIndicator size="small" color={inkDim} /> : null}
              hint={isSlow ? '' : t('home.tapToConnect')}
              toggle={{ on: false, width: toggleWidth, onPress: () => undefined }}
            />
          </View>
          {/* Keeps the room of the cards, so that the toggle stays where it is when the tab takes over. */}
          {twoPanes ? <View style={homePanes.second} /> : null}
        </View>
      </View>
    </View>
  );
}

/**
 * The screen takes no touches, which together with aria-hidden keeps the lifeless toggle from
 * being pressed or read out.
 */
const styles = StyleSheet.create({
  screen: { flex: 1, pointerEvents: 'none' },
  content: { flex: 1, width: '100%', alignSelf: 'center' },
  whole: { alignSelf: 'stretch' },
});
