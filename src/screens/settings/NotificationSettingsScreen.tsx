/*
 * Shows the notification preferences and saves each switch as it is pressed. An editor holds the
 * state: the screen reads the phase, the shown values, the running save and the notice from its
 * store, and calls its methods for loading and changes. The push state comes from a separate hook
 * and changes only the banner and the first row. The list area shows waiting, a failure with a
 * retry, or the groups of switches, depending on the phase.
 */
import { useNavigation } from '@react-navigation/native';
import { useEffect } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import type { TextPart } from '@/i18n/textKey';
import { useTranslation } from '@/i18n/useTranslation';
import { useForAccount } from '@/session/useForAccount';
import { useStore } from '@/tools/store';
import { CRGroup } from '@/ui/CRGroup';
import { CRListScreen } from '@/ui/CRListScreen';
import { CRRows } from '@/ui/CRRows';
import { CRSwitch } from '@/ui/CRSwitch';
import { CRText } from '@/ui/CRText';
import { CRTopBar } from '@/ui/CRTopBar';
import { InlineBanner } from '@/ui/InlineBanner';
import { LoadFailure } from '@/ui/LoadFailure';
import { Waiting } from '@/ui/Waiting';
import { createPreferencesEditor, EDITABLE_CATEGORIES } from './notificationPreferences';
import { usePushState } from './usePushState';

export function NotificationSettingsScreen() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  // The editor belongs to the account: another account brings another editor, and the effect below
  // then loads again.
  const editor = useForAccount(createPreferencesEditor);
  const { phase, shown, isSaving, notice } = useStore(editor.state);
  // Only an explicit false counts as off; with any other value the banner stays away and the first
  // row reads as always on.
  const isPushOff = usePushState().isOn === false;
  // The void matters: an effect may return nothing but a cleanup function, and load gives a
  // promise.
  useEffect(() => void editor.load(), [editor]);

  const text = (key: TextPart<'notificationSettings.'>) => t(`notificationSettings.${key}`);
  // Builds one row from a name: 'quiet' reads quietTitle, and quietSub unless a sub is passed.
  // While a save runs every switch built here loses its handler, so a second change can not start
  // before the first is answered.
  const switchRow = (
    name: TextPart<'notificationSettings.', 'Title'>,
    on: boolean,
    choose: (on: boolean) => void,
    sub = text(`${name}Sub`),
  ) => ({
    label: text(`${name}Title`),
    sub,
    right: (
      <CRSwitch
        value={on}
        onValueChange={isSaving ? undefined : choose}
        accessibilityLabel={text(`${name}Title`)}
      />
    ),
  });
  const { enabled: isQuiet, from, to } = shown.quiet_hours;
  // Both ends are needed: 23:00 and 07:00 give "23:00 — 07:00", while a null or empty end falls
  // back to the general text. The window is shown whether quiet hours are on or off.
  const quietSub =
    from && to
      ? t('notificationSettings.quietSubWithWindow', { window: `${from} — ${to}` })
      : text('quietSub');

  return (
    <CRListScreen
      head={
        <>
          <CRTopBar title={text('title')} onBack={() => navigation.goBack()} />
          {/* Above the list: the switch that it speaks of may stand anywhere in it. */}
          {notice || isSaving ? (
            // While a save runs it only keeps its place, so that its answer moves nothing under the finger.
            <View aria-hidden={isSaving} style={isSaving && styles.unseen}>
              <InlineBanner
                {...(notice === 'saveFailed' ? { type: 'error' } : { type: 'success', icon: 'check' })}
                message={text(notice ?? 'saved')}
                style={styles.banner}
              />
            </View>
          ) : null}
        </>
      }
    >
      {({ contentContainerStyle, ...list }) => (
        <ScrollView {...list} contentContainerStyle={[contentContainerStyle, styles.content]}>
          {phase === 'loading' ? (
            <Waiting />
          ) : phase === 'failed' ? (
            <LoadFailure
              title={text('loadFailedTitle')}
              text={text('loadFailedSub')}
              onRetry={() => void editor.load()}
            />
          ) : (
            <>
              {isPushOff ? <InlineBanner message={text('pushDisabled')} style={styles.banner} /> : null}
              <CRGroup title={text('categoriesLabel')}>
                <CRRows
                  rows={[
                    {
                      label: text('transactionalTitle'),
                      sub: text('transactionalSub'),
                      right: <CRText strong>{text(isPushOff ? 'pushPaused' : 'alwaysOn')}</CRText>,
                    },
                    ...EDITABLE_CATEGORIES.map((category) =>
                      switchRow(
                        category,
                        shown.push[category],
                        (on) => void editor.setCategory(category, on),
                      ),
                    ),
                  ]}
                />
              </CRGroup>
              <CRGroup title={text('quietLabel')}>
                <CRRows
                  rows={[
                    switchRow('quiet', isQuiet, (on) => void editor.setQuietHours(on), quietSub),
                    switchRow(
                      'hideContent',
                      shown.hide_content_on_lockscreen,
                      (hidden) => void editor.setContentHidden(hidden),
                    ),
                  ]}
                />
              </CRGroup>
              <CRText tone="tertiary" style={styles.hint}>
                {text('systemHint')}
              </CRText>
            </>
          )}
        </ScrollView>
      )}
    </CRListScreen>
  );
}

/**
 * Opacity hides the banner but keeps its space in the layout, which is what holds the list still
 * during a save.
 */
const styles = StyleSheet.create({
  content: { paddingTop: 8, gap: 18 },
  banner: { marginVertical: 0 },
  unseen: { opacity: 0 },
  hint: { fontSize: 13, lineHeight: 18, paddingHorizontal: 4 },
});
