/*
 * Lists the places the tunnel can lead to, with the automatic choice first. A press hands the
 * location, or null for automatic, to the session's choose together with onChosen. The list itself
 * is loaded elsewhere and arrives with its own retry.
 */
import { StyleSheet, View } from 'react-native';
import type { Location } from '@/core/records';
import { useTranslation } from '@/i18n/useTranslation';
import { findListed } from '@/servers/pickLocation';
import { TvButton } from './TvButton';
import { TvHeader } from './TvHeader';
import { TvText } from './TvText';
import { tvLocationText, type TvLocationList } from './useTvLocations';
import type { TvSessionControls } from './useTvSession';

interface TvLocationsProps {
  session: TvSessionControls;
  locations: TvLocationList;
  onBack: () => void;
  onChosen: () => void;
}

/** Where the tunnel shall lead. */
export function TvLocations({ session, locations, onBack, onChosen }: TvLocationsProps) {
  const { t } = useTranslation();
  // A null list is still being loaded, while an empty one means there is nothing to offer and
  // brings up the retry button. The automatic choice is there in both cases.
  const { list, retry } = locations;
  const { busy, errorKey, selected, choose } = session;
  // The buttons compare by reference, so the chosen entry has to be the object from this very list
  // and not the session's copy. If the selected place is not found, no button is marked, not even
  // the automatic one, which needs selected to be null.
  const chosen = findListed(selected, list ?? []);
  return (
    <View style={styles.page}>
      <TvHeader title={t('home.chooseLocation')} onBack={onBack} />
      {errorKey ? (
        <TvText tone="error" live>
          {t(errorKey)}
        </TvText>
      ) : null}
      <View style={styles.choices}>
        <TvButton
          title={t('common.automatically')}
          selected={selected === null}
          unavailable={busy}
          onPress={() => choose(null, onChosen)}
          style={styles.choice}
        />
        {list?.map((location) => (
          <TvButton
            key={placeKey(location)}
            title={tvLocationText(location)}
            selected={location === chosen}
            unavailable={busy}
            onPress={() => choose(location, onChosen)}
            style={styles.choice}
          />
        ))}
      </View>
      {list === null ? <TvText live>{t('common.loading')}</TvText> : null}
      {list?.length === 0 ? (
        <View style={styles.nothing}>
          <TvText live>{t('home.serversUnavailable')}</TvText>
          <TvButton title={t('common.retry')} onPress={retry} />
        </View>
      ) : null}
    </View>
  );
}

/** The same in every list: a button that is replaced would lose the focus. No two have the same number. */
function placeKey({ countryCode, displayIndex = 1, isLte }: Location): string {
  // A missing number counts as 1, so the key stays the same whether or not a list spells it out:
  // 'DE' without a number gives "DE 1 false" when isLte is false.
  return `${countryCode} ${displayIndex} ${isLte}`;
}

const styles = StyleSheet.create({
  page: { flexGrow: 1, gap: 20 },
  choices: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 },
  choice: { width: '32.4%' },
  nothing: { gap: 14, alignItems: 'flex-start' },
});
