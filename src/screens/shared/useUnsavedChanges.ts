import { useNavigation, usePreventRemove, type NavigationAction } from '@react-navigation/native';
import { useRef } from 'react';
import { useTranslation, type Translate } from '@/i18n/useTranslation';
import { showAlert } from '@/platform/alerts';

interface Question {
  title: string;
  /** What the button says that keeps the changes. */
  action: string;
  /** False when they could not be kept: then the screen stays, with its changes. */
  save: () => Promise<boolean>;
}

/** Whoever leaves the screen is asked what becomes of changes that were only made on it. */
export function useUnsavedChanges(hasChanges: boolean, { title, action, save }: Question): void {
  const { t } = useTranslation();
  const navigation = useNavigation();
  /** Where the user goes after answering the question; null while none is open. */
  const way = useRef<NavigationAction>(null);
  usePreventRemove(hasChanges, ({ data }) => {
    const isAsked = way.current !== null;
    way.current = data.action;
    // A link that is opened while the question is there only changes where the user goes.
    if (isAsked) return;
    const answered = () => {
      const action = way.current!;
      way.current = null;
      return action;
    };
    // The screen in front isn't always this one: a link may lead away from one above it.
    const screenInFront = () => {
      const state = navigation.getState();
      return state?.routes[state.index]?.key;
    };
    const saveAndLeave = async () => {
      const [next, asked] = [answered(), screenInFront()];
      if ((await save()) && screenInFront() === asked) navigation.dispatch(next);
    };
    askToKeep(t, {
      title,
      text: t('common.keepChanges'),
      action,
      keep: () => void saveAndLeave(),
      drop: () => navigation.dispatch(answered()),
      stay: answered,
    });
  });
}

interface Choice {
  title: string;
  text: string;
  /** What the button says that keeps the input. */
  action: string;
  keep: () => void;
  drop: () => void;
  stay?: () => void;
}

/** Whoever is about to lose input may also stay with it. */
export function askToKeep(t: Translate, { title, text, action, keep, drop, stay }: Choice): void {
  showAlert(title, text, [
    { text: t('common.cancel'), style: 'cancel', onPress: stay },
    { text: t('common.no'), style: 'destructive', onPress: drop },
    { text: action, onPress: keep },
  ]);
}
