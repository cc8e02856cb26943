/*
 * Keeps a single `PanResponder` for as long as the component is mounted, while its handlers change
 * with each drawing. The responder's callbacks look up the handlers in a shared variable when a
 * touch arrives, and the hook refreshes that variable after every commit.
 */
import { useInsertionEffect, useState } from 'react';
import { PanResponder, type PanResponderGestureState, type PanResponderInstance } from 'react-native';

interface Gestures {
  claimTouch?: () => boolean;
  claimMove: (gesture: PanResponderGestureState) => boolean;
  onGrant?: () => void;
  onMove?: (gesture: PanResponderGestureState) => void;
  onRelease: (gesture: PanResponderGestureState) => void;
  onTerminate?: () => void;
}

/** One recogniser for the component's life, which always asks the handlers of the latest drawing. */
export function usePanResponder(gestures: Gestures): PanResponderInstance {
  const [recogniser] = useState(() => createRecogniser(gestures));
  // Without a dependency list it runs on every commit, before layout effects. A drawing that React
  // discards leaves the handlers untouched.
  useInsertionEffect(() => recogniser.follow(gestures));
  return recogniser.responder;
}

function createRecogniser(gestures: Gestures) {
  let latest = gestures;
  const responder = PanResponder.create({
    // Without `claimTouch` a mere touch is left to the children, and only `claimMove` can take the
    // gesture.
    onStartShouldSetPanResponder: () => latest.claimTouch?.() ?? false,
    onMoveShouldSetPanResponder: (_event, gesture) => latest.claimMove(gesture),
    onPanResponderGrant: () => latest.onGrant?.(),
    onPanResponderMove: (_event, gesture) => latest.onMove?.(gesture),
    onPanResponderRelease: (_event, gesture) => latest.onRelease(gesture),
    onPanResponderTerminate: () => latest.onTerminate?.(),
  });
  return {
    responder,
    follow(next: Gestures) {
      latest = next;
    },
  };
}
