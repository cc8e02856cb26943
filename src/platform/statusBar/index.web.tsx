/*
 * Writes the given background colour into the page's `theme-color` tag, which it adds when
 * missing, and draws nothing itself.
 */
import { useEffect } from 'react';

/** A browser's bar takes the page's theme colour. */
export function StatusBar({
  backgroundColor,
}: {
  barStyle?: string;
  backgroundColor?: string;
  translucent?: boolean;
}) {
  useEffect(() => {
    let meta = document.querySelector<HTMLMetaElement>('meta[name="theme-color"]');
    if (!meta) {
      meta = document.createElement('meta');
      meta.name = 'theme-color';
      document.head.append(meta);
    }
    // Without a colour, or with 'transparent', the tag keeps its last one.
    if (backgroundColor && backgroundColor !== 'transparent') meta.content = backgroundColor;
  }, [backgroundColor]);
  return null;
}
