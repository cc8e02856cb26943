import { CommonActions, useNavigation } from '@react-navigation/native';
import { useEffect, useEffectEvent, useState } from 'react';
import { useAuth } from '@/session/useAuth';

/** Back to where the application begins: the tabs, or the block while this device has no slot. */
export function useStartOver(): () => void {
  const navigation = useNavigation();
  return () => {
    const [name] = navigation.getState()!.routeNames;
    navigation.dispatch(CommonActions.reset({ index: 0, routes: [{ name: name! }] }));
  };
}

/** For screens that show what one account paid or got: they close when another one signs in over them, as a link may do. */
export function useCloseForNextAccount(): void {
  const userId = useAuth().user?.id;
  const [owner] = useState(userId);
  const close = useEffectEvent(useStartOver());
  useEffect(() => {
    if (userId === undefined || owner === undefined) return;
    // The service writes the same id as a number here and as a text there.
    if (String(userId) !== String(owner)) close();
  }, [userId, owner]);
}
