/*
 * Shows one device with its status and lets those with the right rename it, change its type or
 * delete it. The editor hook holds the form and the latest record, and the heading, the status and
 * the sheet read from that record, so a saved change shows in all of them. Saving can start from
 * the button, the keyboard or the question asked on leaving, and each goes through the editor's
 * save. Deletion has one shared obstacle text, which the button, the sheet and the final step all
 * consult. Once confirmed, it runs on while the page gives way to the list.
 */
import { useNavigation } from '@react-navigation/native';
import { useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useNetworkStatus } from '@/core/reachability';
import type { Device } from '@/core/records';
import { useTranslation } from '@/i18n/useTranslation';
import { navigateMainTab } from '@/navigation/navigate';
import { Pressable } from '@/platform/pressable';
import type { TextInputRef } from '@/platform/text';
import { useUnsavedChanges } from '@/screens/shared/useUnsavedChanges';
import { useAuth } from '@/session/useAuth';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CRChip } from '@/ui/CRChip';
import { CRScreen } from '@/ui/CRScreen';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { CRTopBar } from '@/ui/CRTopBar';
import { triggerHaptic } from '@/ui/haptics';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { TextFieldInner } from '@/ui/TextFieldInner';
import { Toast } from '@/ui/Toast';
import { ChoiceTiles } from './ChoiceTiles';
import { DevicePageDeleteSheet } from './DevicePageDeleteSheet';
import { deviceStatus } from './deviceActivity';
import { deviceDisplayIcon, deviceDisplayName } from './deviceDisplay';
import { removeDevice } from './removedDevices';
import { useDeviceEditor } from './useDeviceEditor';
import { useTunnelOfThisDevice } from './useTunnelOfThisDevice';

/**
 * Applied by the text field as the user types, so it counts spaces at either end too.
 */
const MOST_NAME_LENGTH = 64;

interface DevicePageProps {
  device: Device;
  /**
   * Stands before the status under the heading and goes into the question of the delete sheet.
   */
  ownerLabel?: string;
  /**
   * Enough by itself to mark the device as this one, as is the mark on the record; with neither,
   * the device counts as another one.
   */
  isCurrentDevice?: boolean;
}

/** The owner renames and deletes the device here; everybody else of the account only sees it. */
export function DevicePage({ device: opened, ownerLabel = '', isCurrentDevice }: DevicePageProps) {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { inkSoft, accentInk, accentWash, danger, inkDim } = useRedesignTokens();
  // Two separate rights: somebody may be allowed to rename and still not to delete, or the other
  // way round.
  const { canRenameAnyDevice, canDeleteAnyDevice } = useAuth().permissions;
  const isOnline = useNetworkStatus();
  // Offline the field and the tiles stay visible but locked, and the pencil disappears.
  const canEdit = canRenameAnyDevice && isOnline;
  const editor = useDeviceEditor(opened, canEdit);
  // From here on the editor's record is used, not the opened one, which would still have the old
  // name after a save.
  const { device, busy } = editor;
  const isThisDevice = isCurrentDevice === true || device.isCurrent === true;
  const tunnel = useTunnelOfThisDevice();
  const activity = deviceStatus(device, { ...tunnel, isThisDevice }, t).text;

  const nameField = useRef<TextInputRef>(null);
  // True while the delete sheet is open, which also switches off the question about unsaved
  // changes.
  const [isAsking, setAsking] = useState(false);
  const [toast, setToast] = useState<string | null>(null);
  // Not while the device is being deleted: its name doesn't matter then.
  useUnsavedChanges(editor.isChanged && !busy && !isAsking, {
    title: t(editor.isRenamed ? 'deviceManage.renameDevice' : 'deviceManage.deviceType'),
    action: t('common.save'),
    // The save offered by the question on leaving. Offline the toast gives the reason, and the
    // editor's result still goes back to the hook that asked.
    save() {
      if (!isOnline) setToast(t('common.offlineUnavailable'));
      return editor.save();
    },
  });
  // The first reason that applies is the one shown: no connection, then the device in use, then
  // the missing right. For this phone while offline, the text is therefore about the connection.
  // Null means that deletion may go ahead.
  const obstacle = !isOnline
    ? t('common.offlineUnavailable')
    : isThisDevice
      ? t('deviceManage.currentDeviceDeleteBlocked')
      : canDeleteAnyDevice
        ? null
        : t('deviceManage.deleteUnavailable');

  const remove = () => {
    // Checked again because the connection can drop while the sheet is open. In that case the
    // sheet stays, with the reason in its banner as well.
    if (obstacle) return setToast(obstacle);
    triggerHaptic('medium');
    setAsking(false);
    // The list is where the user learns of a failure.
    void removeDevice(device);
    // Called in the same handler as setAsking(false), before the page renders again, so the guard
    // against unsaved changes is still switched off and a half-typed name raises no question.
    // Awaiting the removal first would let that render switch it back on.
    navigateMainTab('Devices');
  };
  const name = deviceDisplayName(device, t('devices.unnamedAccess'));

  // The pencil only moves the focus to the field below; it is drawn under canEdit, which includes
  // the right that draws the field, so the ref has a target. The delete button is dimmed but not
  // disabled when there is an obstacle, because a press then has to explain why. Save, by
  // contrast, is disabled until something differs and editing is possible.
  return (
    <>
      <CRScreen keyboardAware>
        <CRTopBar title={t('deviceManage.title')} onBack={() => navigation.goBack()} />
        <View style={styles.hero}>
          <View style={[styles.icon, { backgroundColor: accentWash }]}>
            <SvgIcon name={deviceDisplayIcon(device)} size={34} color={accentInk} />
          </View>
          <View style={styles.name}>
            <CRTitle size="sm" style={styles.nameText}>
              {name}
            </CRTitle>
            {canEdit ? (
              <Pressable
                role="button"
                aria-label={t('deviceManage.renameDevice')}
                disabled={busy}
                onPress={() => nameField.current?.focus()}
                style={({ pressed }) => [styles.pencil, (busy || pressed) && styles.pressed]}
              >
                <SvgIcon name="edit-2" size={18} color={inkSoft} />
              </Pressable>
            ) : null}
          </View>
          <CRText numberOfLines={1} style={styles.centred}>
            {[ownerLabel, activity].filter(Boolean).join(' · ')}
          </CRText>
          {isThisDevice ? <CRChip tone="accent">{t('common.thisDevice')}</CRChip> : null}
        </View>

        {canRenameAnyDevice ? (
          <TextFieldInner
            ref={nameField}
            label={t('deviceManage.nameLabel')}
            value={editor.name}
            onChangeText={editor.changeName}
            placeholder={t('deviceManage.renamePlaceholder')}
            error={editor.error ?? undefined}
            maxLength={MOST_NAME_LENGTH}
            autoCapitalize="sentences"
            returnKeyType="done"
            editable={canEdit && !busy}
            onSubmitEditing={() => void editor.save()}
          />
        ) : (
          <CRText>{t('deviceManage.editOwnerOnly')}</CRText>
        )}

        <View style={styles.types}>
          <CRText strong>{t('deviceManage.deviceType')}</CRText>
          <ChoiceTiles
            label={t('deviceManage.deviceType')}
            columns={3}
            options={[
              { id: 'phone', icon: 'phone', label: t('deviceManage.phone') },
              { id: 'laptop', icon: 'laptop', label: t('deviceManage.computer') },
              { id: 'tablet', icon: 'tablet', label: t('deviceManage.tablet') },
            ]}
            chosen={editor.type}
            disabled={!canEdit || busy}
            onChoose={editor.chooseType}
          />
        </View>

        <CRCard padding={14} style={styles.activity}>
          <CRText>{t('deviceManage.lastActivity')}</CRText>
          <CRText tone="primary" strong numberOfLines={2}>
            {activity}
          </CRText>
        </CRCard>

        {canRenameAnyDevice ? (
          <CRButton
            title={t('common.save')}
            loading={busy}
            disabled={!canEdit || !editor.isChanged}
            onPress={() => void editor.save()}
          />
        ) : null}
        {canDeleteAnyDevice ? (
          <View style={styles.deletion}>
            {obstacle ? <CRText style={styles.centred}>{obstacle}</CRText> : null}
            <Pressable
              role="button"
              aria-label={t('deviceManage.unlinkDevice')}
              onPress={() => (obstacle ? setToast(obstacle) : setAsking(true))}
              style={({ pressed }) => [styles.delete, { opacity: obstacle ? 0.45 : pressed ? 0.6 : 1 }]}
            >
              <SvgIcon name="trash-2" size={18} color={obstacle ? inkDim : danger} />
              <CRText strong tone={obstacle ? 'tertiary' : 'danger'}>
                {t('deviceManage.unlinkDevice')}
              </CRText>
            </Pressable>
          </View>
        ) : null}
      </CRScreen>
      <DevicePageDeleteSheet
        visible={isAsking}
        deviceName={name}
        ownerLabel={ownerLabel}
        obstacle={obstacle}
        onCancel={() => setAsking(false)}
        onConfirm={remove}
      />
      {toast ? <Toast message={toast} onHide={() => setToast(null)} /> : null}
    </>
  );
}

const styles = StyleSheet.create({
  hero: { alignItems: 'center', gap: 8, paddingVertical: 8 },
  icon: { width: 72, height: 72, borderRadius: 24, alignItems: 'center', justifyContent: 'center' },
  // The pencil's width on the other side keeps the name in the middle.
  name: { flexDirection: 'row', alignItems: 'center', minHeight: 44, paddingStart: 44 },
  nameText: { flexShrink: 1, textAlign: 'center' },
  pencil: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
  pressed: { opacity: 0.5 },
  centred: { textAlign: 'center' },
  types: { gap: 8 },
  activity: { gap: 4 },
  deletion: { gap: 4 },
  delete: {
    minHeight: 48,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
  },
});
