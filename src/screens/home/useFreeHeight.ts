import { useState } from 'react';
import type { LayoutChangeEvent } from 'react-native';

/** How much of the window a part of a scrolling page has without scrolling; 0 until it is known. */
export function useFreeHeight(paddingBottom: number) {
  const [page, setPage] = useState(0);
  const [top, setTop] = useState(0);
  return {
    freeHeight: Math.max(0, page - top - paddingBottom),
    onPageLayout: ({ nativeEvent }: LayoutChangeEvent) => setPage(nativeEvent.layout.height),
    onPartLayout: ({ nativeEvent }: LayoutChangeEvent) => setTop(nativeEvent.layout.y),
  };
}
