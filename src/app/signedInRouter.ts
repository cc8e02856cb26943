import type { NavigationAction, Router, StackNavigationState } from '@react-navigation/native';
import type { RouteParams } from '@/navigation/routes';

type StackRouter<Action extends NavigationAction> = Router<StackNavigationState<RouteParams>, Action>;

/**
 * When the stack changes under the user, as a device limit comes or goes, what both stacks have stays open: a
 * payment on its way is not lost. The library would leave it alone, with nothing to go back to.
 */
export function overFirstScreen<Action extends NavigationAction>(
  original: StackRouter<Action>,
): Partial<StackRouter<Action>> {
  return {
    getStateForRouteNamesChange(state, options) {
      const next = original.getStateForRouteNamesChange(state, options);
      if (next.routes[0]?.name === options.routeNames[0]) return next;
      const [first] = original.getInitialState({ ...options, routeGetIdList: {} }).routes;
      return { ...next, routes: [first!, ...next.routes], index: next.index + 1 };
    },
  };
}
