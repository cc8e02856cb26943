import { useState, type ReactNode } from 'react';
import { StyleSheet, View, type LayoutChangeEvent } from 'react-native';

/** News come and go with every attempt to connect: their room stays until it is clear how that ends. */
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
