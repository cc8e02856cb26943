/*
 * Collects the platform and the name of a new device and starts its creation. It is a controlled
 * form over the addition's store: each choice or keystroke goes to the addition and comes back as
 * state. Errors return the same way, marked with the field they belong to.
 */
import { useTranslation } from '@/i18n/useTranslation';
import { useStore } from '@/tools/store';
import { CRButton } from '@/ui/CRButton';
import { CRText } from '@/ui/CRText';
import { CRTextField } from '@/ui/CRTextField';
import { LiveRegion } from '@/ui/LiveRegion';
import { ChoiceTiles } from './ChoiceTiles';
import { PLATFORMS, type DeviceAddition, type PlatformId } from './deviceAddition';
import { Notice } from './Notice';

interface PlatformStepProps {
  addition: DeviceAddition;
  isOnline: boolean;
}

/** What the new device is, and how the list will call it. */
export function PlatformStep({ addition, isOnline }: PlatformStepProps) {
  const { t } = useTranslation();
  // The error's field decides its place: a platform error stands under the tiles, a form error in
  // a notice above the button.
  const { platform, name, isCreating, error } = useStore(addition.state);
  // Shared by the button and the keyboard's submit key, so both start the same creation.
  const create = () => void addition.create();
  // Tiles follow the key order of PLATFORMS, and each id also completes a translation key, so a
  // new platform needs its own text. The submit handler is dropped while offline; otherwise the
  // keyboard would get past the disabled button. During creation the tiles and the name are
  // locked, which keeps the form in line with what was sent.
  return (
    <>
      <CRText strong tone="primary">
        {t('devices.add.platformTitle')}
      </CRText>
      <ChoiceTiles
        label={t('devices.add.platformTitle')}
        columns={2}
        options={(Object.keys(PLATFORMS) as PlatformId[]).map((id) => ({
          id,
          icon: PLATFORMS[id],
          label: t(`devices.add.platform.${id}`),
        }))}
        chosen={platform}
        disabled={isCreating}
        onChoose={addition.choosePlatform}
      />
      {error?.field === 'platform' ? (
        <LiveRegion role="alert">
          <CRText tone="danger">{error.text}</CRText>
        </LiveRegion>
      ) : null}
      <CRTextField
        label={t('devices.add.nameLabel')}
        placeholder={t('devices.add.namePlaceholder')}
        autoCapitalize="sentences"
        value={name}
        editable={!isCreating}
        onChangeText={addition.changeName}
        onSubmitEditing={isOnline ? create : undefined}
      />
      <CRText>{t('devices.add.nameHint')}</CRText>
      {error?.field === 'form' ? (
        <Notice icon="error" tone="danger" title={t('devices.add.createFailed')} text={error.text} />
      ) : null}
      <CRButton
        icon="plus"
        title={t('devices.add.create')}
        loading={isCreating}
        disabled={!isOnline}
        onPress={create}
      />
      {isCreating ? (
        <LiveRegion>
          <CRText>{t('devices.add.creating')}</CRText>
        </LiveRegion>
      ) : null}
    </>
  );
}
