import type { ReactNode } from 'react';
import { View, type ViewProps } from 'react-native';
import { clientName } from '../web/client';
import type { LayoutDirection } from './types';

/** As on a phone, a forced direction is kept and rules from the next start on; before that, the device's own. */
const FORCED = `corvath-${clientName()}:layout-direction`;
const query = new URLSearchParams(window.location.search);

const locale = query.get('lang') ?? navigator.language;
const deviceDirection = /^(ar|fa|he|ur)\b/.test(locale) ? 'rtl' : 'ltr';

const inForce = query.has('rtl')
  ? query.get('rtl') === '1'
  : (localStorage.getItem(FORCED) ?? deviceDirection) === 'rtl';
document.documentElement.dir = inForce ? 'rtl' : 'ltr';

export const layoutDirection: LayoutDirection = {
  isRTL: () => inForce,
  allowRTL: () => undefined,
  forceRTL: (on) => localStorage.setItem(FORCED, on ? 'rtl' : 'ltr'),
  localeIdentifier: () => locale.replace('-', '_'),
};

const NO_BOX = { display: 'contents' } as const;

/** In the browser "start" and "end" mean left and right until an element around them names a direction. */
export function DirectionRoot({ children }: { children: ReactNode }) {
  return (
    <View {...directed(inForce ? 'rtl' : 'ltr')} style={NO_BOX}>
      {children}
    </View>
  );
}

export function LeftToRight(props: ViewProps) {
  return <View {...props} {...directed('ltr')} />;
}

/** The browser's own attribute, which the types don't know. */
function directed(dir: 'ltr' | 'rtl'): ViewProps {
  return { dir } as ViewProps;
}
