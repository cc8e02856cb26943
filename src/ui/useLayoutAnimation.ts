import { LayoutAnimation } from 'react-native';
import { useReducedMotion } from './useReducedMotion';

/** Call the result before a change of state that moves what stands on the page: it then glides. */
export function useLayoutAnimation(): () => void {
  const reduced = useReducedMotion();
  return () => {
    if (!reduced) LayoutAnimation.configureNext(LayoutAnimation.Presets.easeInEaseOut);
  };
}
