/*
 * Lets the user choose which applications stay outside the tunnel. The choice lives in a store
 * made once per mount: the screen loads it in an effect, rows toggle packages in it, and saving
 * writes it through the native module. The Save button and the question on leaving both depend on
 * whether the choice differs from the saved one. Both save through the same function, but only the
 * button closes the screen itself.
 */
import { useNavigation } from '@react-navigation/native';
import { useDeferredValue, useEffect, useState } from 'react';
import { FlatList } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { showAlert } from '@/platform/alerts';
import { VPNNativeModule } from '@/platform/vpnModule';
import { useStore } from '@/tools/store';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CRListScreen } from '@/ui/CRListScreen';
import { CRText } from '@/ui/CRText';
import { CRTopBar } from '@/ui/CRTopBar';
import { LoadFailure } from '@/ui/LoadFailure';
import { SearchBox } from '@/ui/SearchBox';
import { AppRow } from './AppRow';
import { createSplitTunnel, findApps, isChanged } from './splitTunnel';
import { useUnsavedChanges } from '@/screens/shared/useUnsavedChanges';

/** Which applications connect past the tunnel, from the next connect on. */
export function SplitTunnelScreen() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  // Wrapped in an arrow so that the store is made once; made on each render it would forget the
  // toggles.
  const [choice] = useState(() => createSplitTunnel(VPNNativeModule));
  const chosen = useStore(choice);
  // Narrows only the rows on show. Saving works on the store, so exclusions that the search hides
  // are kept.
  const [search, setSearch] = useState('');
  // The field follows each key at once, while the filtering may lag behind during fast typing and
  // so does not hold it up.
  const apps = findApps(chosen.apps, useDeferredValue(search));
  // void drops the promise, because an effect may return only a cleanup function or nothing.
  useEffect(() => void choice.load(), [choice]);

  // The store answers with a text key when saving failed and with nothing when it worked. This
  // turns that into an alert and a boolean; on false the choice stays for another try.
  const save = async () => {
    const problem = await choice.save();
    if (problem) showAlert(t('splitTunnel.saveFailedTitle'), t(problem));
    return !problem;
  };
  const saveAndClose = async () => {
    // The user may have left while the save was running. Without the focus check goBack would then
    // close some other screen.
    if ((await save()) && navigation.isFocused()) navigation.goBack();
  };
  // Gets save and not saveAndClose, since the guard goes on with the leaving itself once true
  // comes back; a goBack here would be one step too many. During a save it does not ask.
  useUnsavedChanges(isChanged(chosen) && !chosen.isSaving, {
    title: t('splitTunnel.title'),
    action: t('splitTunnel.save'),
    save,
  });

  return (
    <CRListScreen
      head={
        <>
          <CRTopBar title={t('splitTunnel.title')} onBack={() => navigation.goBack()} />
          <CRText>{t('splitTunnel.subtitle')}</CRText>
          <SearchBox placeholder={t('splitTunnel.searchPlaceholder')} text={search} onChange={setSearch} />
        </>
      }
      foot={
        isChanged(chosen) ? (
          <CRButton
            title={t('splitTunnel.save')}
            loading={chosen.isSaving}
            onPress={() => void saveAndClose()}
          />
        ) : null
      }
    >
      {(listProps) => (
        <FlatList
          {...listProps}
          data={apps}
          keyExtractor={({ packageName }) => packageName}
          renderItem={({ item, index }) => (
            <AppRow
              app={item}
              isExcluded={chosen.excluded.has(item.packageName)}
              first={index === 0}
              last={index === apps.length - 1}
              onPress={choice.toggle}
            />
          )}
          initialNumToRender={14}
          ListEmptyComponent={
            chosen.state === 'failed' ? (
              <LoadFailure text={t('common.tryLater')} onRetry={() => void choice.load()} />
            ) : (
              <CRCard>
                <CRText>{t(chosen.state === 'loading' ? 'splitTunnel.loading' : 'splitTunnel.empty')}</CRText>
              </CRCard>
            )
          }
        />
      )}
    </CRListScreen>
  );
}
