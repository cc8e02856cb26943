import { useState, type ReactNode } from 'react';
import { StyleSheet, View, type LayoutChangeEvent } from 'react-native';

/**
 * An error comes and goes with every attempt to connect. Its room stays free until the attempt has ended, so that
 * the page doesn't jump twice.
 */
export function useNewsRoom(children: ReactNode, isBusy: boolean): { view: ReactNode; height: number } {
  const [height, setHeight] = useState(0);
  if (!children && !isBusy && height > 0) setHeight(0);
  const measure = ({ nativeEvent }: LayoutChangeEvent) => setHeight(nativeEvent.layout.height);
  if (children) {
    const view = (
      <View onLayout={measure} style={styles.news}>
        {children}
      </View>
    );
    return { view, height };
  }
  return { view: isBusy && height > 0 ? <View style={{ height }} /> : null, height };
}

const styles = StyleSheet.create({ news: { paddingBottom: 20 } });
