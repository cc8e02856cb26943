import { useEffect, useEffectEvent, useRef, useState, type ReactNode } from 'react';
import { ActivityIndicator, StyleSheet, View, type RefreshControlProps } from 'react-native';

const FULL_PULL = 72;
const DEAD_ZONE = 8;

/** Browsers have no pull-to-refresh of their own for a part of a page: finger and mouse both pull here. */
export function RefreshControl(props: RefreshControlProps & { children?: ReactNode }) {
  const { refreshing, onRefresh, enabled = true, tintColor, colors, progressBackgroundColor } = props;
  const area = useRef<View>(null);
  const [pulled, setPulled] = useState(0);
  const release = useEffectEvent((distance: number) => {
    setPulled(0);
    if (distance >= FULL_PULL && enabled && !refreshing) onRefresh?.();
  });

  useEffect(
    () => (enabled ? followPulls(area.current as unknown as HTMLElement, setPulled, release) : undefined),
    [enabled],
  );

  const shown = refreshing ? FULL_PULL : pulled;
  const color = tintColor ?? colors?.[0];
  return (
    <View ref={area} style={[props.style, styles.area]}>
      {props.children}
      {shown > 0 ? (
        <View
          aria-hidden
          style={[
            styles.badge,
            { backgroundColor: progressBackgroundColor ?? '#FFFFFF' },
            { opacity: Math.min(1, shown / FULL_PULL), transform: [{ translateY: shown * 0.75 - 40 }] },
          ]}
        >
          <ActivityIndicator
            size="small"
            color={color ?? '#6C55E5'}
            animating={refreshing || shown >= FULL_PULL}
          />
        </View>
      ) : null}
    </View>
  );
}

/**
 * Reports how far the content is pulled down from its top, then the distance at which it was let go. Touch
 * events, since browsers end the pointer events of a finger as soon as it scrolls.
 */
function followPulls(
  area: HTMLElement,
  onPull: (distance: number) => void,
  onRelease: (distance: number) => void,
): () => void {
  let startY: number | null = null;
  let distance = 0;

  const begin = (event: MouseEvent | TouchEvent) => {
    startY = isAtTop(event.target as Element | null, area) ? heightOf(event) : null;
    distance = 0;
  };
  const move = (event: MouseEvent | TouchEvent) => {
    if (startY === null) return;
    distance = Math.max(0, heightOf(event) - startY - DEAD_ZONE);
    if (distance > 0) window.getSelection()?.removeAllRanges();
    onPull(Math.min(distance, FULL_PULL * 1.3));
  };
  const end = () => {
    if (startY === null) return;
    startY = null;
    if (distance > 0) swallowNextClick(area);
    onRelease(distance);
  };

  const ended = new AbortController();
  const { signal } = ended;
  area.addEventListener('touchstart', begin, { signal, passive: true });
  area.addEventListener('touchmove', move, { signal, passive: true });
  area.addEventListener('touchend', end, { signal });
  area.addEventListener('touchcancel', end, { signal });
  area.addEventListener('mousedown', begin, { signal });
  window.addEventListener('mousemove', move, { signal });
  window.addEventListener('mouseup', end, { signal });
  return () => ended.abort();
}

function heightOf(event: MouseEvent | TouchEvent): number {
  return 'touches' in event ? (event.touches[0]?.clientY ?? 0) : event.clientY;
}

function isAtTop(target: Element | null, area: HTMLElement): boolean {
  for (let element = target; element && element !== area; element = element.parentElement) {
    if (element.scrollTop > 0) return false;
  }
  return true;
}

/** Letting go over a button after a pull is no press. */
function swallowNextClick(area: HTMLElement): void {
  const swallow = (event: Event) => {
    event.stopPropagation();
    event.preventDefault();
  };
  area.addEventListener('click', swallow, { capture: true, once: true });
  setTimeout(() => area.removeEventListener('click', swallow, { capture: true }), 0);
}

const styles = StyleSheet.create({
  // Keeps the browser from reloading the page at the same pull.
  area: { overscrollBehaviorY: 'contain' } as object,
  badge: {
    position: 'absolute',
    top: 0,
    alignSelf: 'center',
    width: 40,
    height: 40,
    borderRadius: 20,
    alignItems: 'center',
    justifyContent: 'center',
    boxShadow: '0 2px 10px rgba(0,0,0,0.2)',
    pointerEvents: 'none',
  },
});
