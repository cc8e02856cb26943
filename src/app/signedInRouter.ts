import type { NavigationAction, Router, StackNavigationState } from '@react-navigation/native';
import type { RouteParams } from '@/navigation/routes';

type State = StackNavigationState<RouteParams>;
type StackRouter<Action extends NavigationAction> = Router<State, Action>;
type ActionOptions = Parameters<StackRouter<NavigationAction>['getStateForAction']>[2];

/**
 * When the stack changes under the user, as a device limit comes or goes, a screen that both stacks have stays open,
 * so that a payment on its way is not lost. This puts the new stack's first screen below it, to go back to.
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
    getStateForAction(state, action, options) {
      const next = original.getStateForAction(state, action, options);
      return next && action.type === 'REPLACE' ? withoutTwin(next as State, options) : next;
    },
  };
}

/** When a screen is replaced by one that is open once at most, an older copy of it below goes. */
function withoutTwin(state: State, { routeGetIdList }: ActionOptions): State {
  const top = state.routes[state.index]!;
  const idOf = ({ name, params }: typeof top) => routeGetIdList[name]?.({ params: params ?? {} });
  const id = idOf(top);
  if (id === undefined) return state;
  const routes = state.routes.filter((one) => one === top || one.name !== top.name || idOf(one) !== id);
  return { ...state, routes, index: routes.length - 1 };
}
