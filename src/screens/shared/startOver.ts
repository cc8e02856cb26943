import { CommonActions, useNavigation } from '@react-navigation/native';
import { useEffect, useEffectEvent, useState } from 'react';
import { useAccountId } from '@/session/useAccountId';

/** Back to where the application begins: the tabs, or the block while this device has no slot. */
export function useStartOver(): () => void {
  const navigation = useNavigation();
  return () => {
    const [name] = navigation.getState()!.routeNames;
    navigation.dispatch(CommonActions.reset({ index: 0, routes: [{ name: name! }] }));
  };
}

/** For screens that show what one account paid or got: they close when another one signs in, as by a link. */
export function useCloseForNextAccount(): void {
  const accountId = useAccountId();
  const [owner] = useState(accountId);
  const close = useEffectEvent(useStartOver());
  useEffect(() => {
    if (accountId !== undefined && owner !== undefined && accountId !== owner) close();
  }, [accountId, owner]);
}
