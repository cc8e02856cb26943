import { useNavigation, usePreventRemove } from '@react-navigation/native';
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
  usePreventRemove(hasChanges, ({ data }) => {
    const leave = () => navigation.dispatch(data.action);
    // Not always this screen: a link may lead away from one above it.
    const screenInFront = () => {
      const state = navigation.getState();
      return state?.routes[state.index]?.key;
    };
    const saveAndLeave = async () => {
      const asked = screenInFront();
      if ((await save()) && screenInFront() === asked) leave();
    };
    askToKeep(t, { title, action, keep: () => void saveAndLeave(), drop: leave });
  });
}

interface Choice {
  title: string;
  /** What the button says that keeps the input. */
  action: string;
  keep: () => void;
  drop: () => void;
}

/** Whoever is about to lose input may also stay with it. */
export function askToKeep(t: Translate, { title, action, keep, drop }: Choice): void {
  showAlert(title, undefined, [
    { text: t('common.cancel'), style: 'cancel' },
    { text: t('common.no'), style: 'destructive', onPress: drop },
    { text: action, onPress: keep },
  ]);
}
