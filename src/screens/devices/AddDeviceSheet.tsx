/*
 * Shows a modal sheet that leads from a choice of connection to either an invite code or a
 * subscription link. Each opening gets its own addition object, whose store holds the step, code,
 * blocker and created device; the views read that store and call the addition's methods. A blocker
 * from the store takes the place of a step's content, and the first step also derives one from the
 * parent's props. Closing goes through one function that can carry an action to run after the
 * sheet has gone.
 */
import { useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import type { Device } from '@/core/records';
import { useTranslation } from '@/i18n/useTranslation';
import { Pressable } from '@/platform/pressable';
import { useStore } from '@/tools/store';
import { AdaptiveModal } from '@/ui/AdaptiveModal';
import { CRButton } from '@/ui/CRButton';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon, type IconName } from '@/ui/SvgIcon';
import { radius } from '@/ui/tokens';
import { createDeviceAddition, type AddDeviceBlocker, type DeviceAddition } from './deviceAddition';
import { ExtraDevicePurchaseAction } from './extraDevice/ExtraDevicePurchaseAction';
import type { ExtraDevicePurchaseState } from './extraDevice/useExtraDevicePurchase';
import { InviteStep } from './InviteStep';
import { LinkStep } from './LinkStep';
import { Notice } from './Notice';
import { PlatformStep } from './PlatformStep';
import { useNewDevice } from './useNewDevice';

interface AddDeviceSheetProps {
  visible: boolean;
  onClose: () => void;
  /**
   * Watched for a newcomer while a code is shown, and counted against the limit when the account
   * is full.
   */
  devices: readonly Device[];
  /** The account's devices have taken every slot. */
  limitReached: boolean;
  /**
   * Used when a limit blocker brings no number of its own; null leads to a text without a number.
   */
  maxDevices: number | null;
  /**
   * False blocks the first step, whatever the number of taken slots.
   */
  hasAccess: boolean;
  isOnline: boolean;
  /** Opens the plans. */
  onChangePlan: () => void;
  /**
   * Passed to the addition when an opening begins, so that opening keeps the callback it was given
   * then.
   */
  onDeviceCreated: () => void;
  /**
   * A purchase in progress locks the sheet against dismissal and disables the buttons of the
   * blocker view.
   */
  extraDevice: ExtraDevicePurchaseState;
}

/** Adds a device: one that runs this application by a code, any other client by the subscription link. */
export function AddDeviceSheet(props: AddDeviceSheetProps) {
  const { visible, onClose, devices, extraDevice, onDeviceCreated } = props;
  const { t } = useTranslation();
  // Visibility is kept beside the addition so that a render can tell when the prop has changed.
  const [opening, setOpening] = useState(() => ({
    visible,
    addition: createDeviceAddition(onDeviceCreated),
  }));
  // Setting state while rendering makes React render again before the children, so a new opening
  // never shows the previous step. Opening makes a fresh addition, and late answers to the old one
  // can't reach it. Closing keeps the old addition, so the content stays while the sheet moves
  // away. The comparison ends the repetition, because the stored value then equals the prop.
  if (opening.visible !== visible) {
    setOpening({ visible, addition: visible ? createDeviceAddition(onDeviceCreated) : opening.addition });
  }
  const { addition } = opening;
  const { isCreating, step, code } = useStore(addition.state);

  // A ref, because the action must outlast the renders between the request to close and the end of
  // the closing, and needs no render itself.
  const afterClose = useRef<(() => void) | null>(null);
  // Closing without an action stores null, which also drops an action left by an earlier call.
  const close = (then: (() => void) | null = null) => {
    afterClose.current = then;
    onClose();
  };
  // A code works once, so the sheet closes when a phone has joined by it. A new link stays: it is still to be copied.
  useNewDevice(devices, visible && step === 'invite' && code !== null, close);
  return (
    <AdaptiveModal
      variant="sheet"
      visible={visible}
      onClose={() => close()}
      // Another screen opens only when the sheet has gone, or the two would cover each other.
      onClosed={() => {
        // The action is taken out before it runs, so a later closing can't run it a second time.
        const then = afterClose.current;
        afterClose.current = null;
        then?.();
      }}
      dismissible={!isCreating && !extraDevice.buying}
      keyboardAware
      scrollable
      accessibilityLabel={t('devices.add.title')}
    >
      <View style={styles.content}>
        <Step {...props} addition={addition} close={close} />
      </View>
    </AdaptiveModal>
  );
}

interface StepProps extends AddDeviceSheetProps {
  addition: DeviceAddition;
  /**
   * The optional action runs after the sheet has gone, not at the moment of the call.
   */
  close: (then?: () => void) => void;
}

/**
 * Picks the view by the step in the store. Invite, platform and ready return early; what remains
 * is the first step with the two options.
 */
function Step({ addition, close, ...host }: StepProps) {
  const { t } = useTranslation();
  const { step, blocker, code, isCreating, created } = useStore(addition.state);
  const blockerView = (shown: AddDeviceBlocker) => <Blocker {...host} blocker={shown} close={close} />;
  // Given to the invite and platform heads alone: on the ready step the device already exists.
  // While a device is being created, Back stays in sight but can't be pressed.
  const back = { onBack: addition.back, isBackDisabled: isCreating };

  // Done appears only with a code and no blocker, since before that there is nothing to finish.
  if (step === 'invite') {
    return (
      <>
        <Head title={t('devices.add.inviteTitle')} sub={t('devices.add.inviteSub')} {...back} />
        {blocker ? blockerView(blocker) : <InviteStep addition={addition} isOnline={host.isOnline} />}
        {code && !blocker ? <CRButton title={t('devices.add.done')} onPress={() => close()} /> : null}
      </>
    );
  }
  if (step === 'platform') {
    return (
      <>
        <Head title={t('devices.add.optionSubscription')} {...back} />
        {blocker ? blockerView(blocker) : <PlatformStep addition={addition} isOnline={host.isOnline} />}
      </>
    );
  }
  // The created device supplies both name and link, so without one this step draws nothing.
  if (step === 'ready') {
    return created ? (
      <>
        <Head title={t('devices.add.readyTitle')} sub={t('devices.add.readySub', { name: created.name })} />
        <LinkStep addition={addition} connect={created.connect} />
        <CRButton title={t('devices.add.done')} onPress={() => close()} />
      </>
    ) : null;
  }

  // The order decides what is told: first a blocker from the store, then missing access, then
  // taken slots. With `hasAccess` false and `limitReached` true the result is `not_active`; with
  // access, a full account and `maxDevices` 5 it is a limit of 5.
  const effective =
    blocker ??
    (host.hasAccess
      ? host.limitReached
        ? { kind: 'limit' as const, limit: host.maxDevices }
        : null
      : { kind: 'not_active' as const });
  // Being offline isn't a blocker: both options stay visible with a line that explains why they
  // are disabled.
  return (
    <>
      <Head title={t('devices.add.title')} sub={effective ? undefined : t('devices.add.subtitle')} />
      {effective ? (
        blockerView(effective)
      ) : (
        <>
          {host.isOnline ? null : <CRText>{t('common.offlineUnavailable')}</CRText>}
          <Option
            icon="shield"
            title={t('devices.add.optionApp')}
            sub={t('devices.add.optionAppSub')}
            disabled={!host.isOnline}
            onPress={addition.openInvite}
          />
          <Option
            icon="copy"
            title={t('devices.add.optionSubscription')}
            sub={t('devices.add.optionSubscriptionSub')}
            disabled={!host.isOnline}
            onPress={addition.openPlatforms}
          />
        </>
      )}
    </>
  );
}

interface HeadProps {
  title: string;
  sub?: string;
  onBack?: () => void;
  isBackDisabled?: boolean;
}

/**
 * Without `onBack` no button is drawn and the texts move to the start of the row.
 */
function Head({ title, sub, onBack, isBackDisabled = false }: HeadProps) {
  const { t } = useTranslation();
  const { ink } = useRedesignTokens();
  return (
    <View style={styles.head}>
      {onBack ? (
        <Pressable
          role="button"
          aria-label={t('common.back')}
          aria-disabled={isBackDisabled}
          disabled={isBackDisabled}
          onPress={onBack}
          style={({ pressed }) => [styles.back, (pressed || isBackDisabled) && styles.pressed]}
        >
          <SvgIcon name="chevron-left" size={22} color={ink} />
        </Pressable>
      ) : null}
      <View style={styles.headTexts}>
        <CRTitle size="sm" heading>
          {title}
        </CRTitle>
        {sub ? <CRText>{sub}</CRText> : null}
      </View>
    </View>
  );
}

interface OptionProps {
  icon: IconName;
  title: string;
  sub: string;
  disabled: boolean;
  onPress: () => void;
}

/**
 * The subtitle doubles as the accessibility hint, so the label read out stays as short as the
 * title.
 */
function Option({ icon, title, sub, disabled, onPress }: OptionProps) {
  const { accentInk, accentWash, inkDim, lineStrong } = useRedesignTokens();
  return (
    <Pressable
      role="button"
      aria-label={title}
      accessibilityHint={sub}
      aria-disabled={disabled}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.option,
        { borderColor: lineStrong, opacity: disabled ? 0.5 : pressed ? 0.75 : 1 },
      ]}
    >
      <View style={[styles.optionIcon, { backgroundColor: accentWash }]}>
        <SvgIcon name={icon} size={20} color={accentInk} />
      </View>
      <View style={styles.optionTexts}>
        <CRText tone="primary" strong style={styles.optionTitle}>
          {title}
        </CRText>
        <CRText style={styles.optionSub}>{sub}</CRText>
      </View>
      <SvgIcon name="chevron-right" size={18} color={inkDim} />
    </Pressable>
  );
}

interface BlockerProps extends AddDeviceSheetProps {
  blocker: AddDeviceBlocker;
  close: (then?: () => void) => void;
}

/**
 * Explains why no device can be added and offers the ways out. A purchase that leads to another
 * screen gets `close` too, so its navigation can wait for the sheet like the plans do.
 */
function Blocker(props: BlockerProps) {
  const { blocker, close, devices, maxDevices, isOnline, onChangePlan, extraDevice } = props;
  const { t } = useTranslation();
  // Anything other than a limit is worded as a subscription that isn't active, and offers no extra
  // slot.
  const isLimit = blocker.kind === 'limit';
  // The blocker's own number wins over the one from the props. Null remains when neither has a
  // number, or when the blocker isn't a limit.
  const limit = isLimit ? (blocker.limit ?? maxDevices) : null;
  // With a limit of 5, six devices give the text for an account over its limit, while five or
  // fewer give the ordinary one.
  const limitText =
    limit === null
      ? t('devices.add.limitBodyUnknown')
      : t(devices.length > limit ? 'devices.add.overLimitBody' : 'devices.add.limitBody', { limit });
  // When a slot can be bought, the plan button turns soft, so the purchase above it stands out as
  // the main action.
  return (
    <>
      <Notice
        icon="warning"
        tone="warn"
        title={t(isLimit ? 'devices.add.limitTitle' : 'devices.add.notActiveTitle')}
        text={isLimit ? limitText : t('devices.add.notActiveBody')}
      />
      {isLimit ? (
        <ExtraDevicePurchaseAction purchase={extraDevice} disabled={!isOnline} navigateAfterClose={close} />
      ) : null}
      <CRButton
        kind={isLimit && extraDevice.canBuy ? 'soft' : 'solid'}
        size="md"
        title={t(isLimit ? 'devices.add.changePlan' : 'common.choosePlan')}
        disabled={extraDevice.buying}
        onPress={() => close(onChangePlan)}
      />
      <CRButton
        kind="ghost"
        size="md"
        title={t('common.close')}
        disabled={extraDevice.buying}
        onPress={() => close()}
      />
    </>
  );
}

/**
 * The back button is a 44-point touch area around a 22-point chevron, which leaves 11 points on
 * each side. The negative margins take that space back, so the chevron lines up with the content
 * and the title.
 */
const styles = StyleSheet.create({
  content: { gap: 14, paddingTop: 4 },
  head: { flexDirection: 'row', gap: 4 },
  back: {
    width: 44,
    height: 44,
    marginStart: -12,
    marginTop: -9,
    alignItems: 'center',
    justifyContent: 'center',
  },
  headTexts: { flex: 1, gap: 6 },
  pressed: { opacity: 0.6 },
  option: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 14,
    padding: 14,
    borderWidth: 1,
    borderRadius: radius.lg,
  },
  optionIcon: { width: 42, height: 42, borderRadius: 14, alignItems: 'center', justifyContent: 'center' },
  optionTexts: { flex: 1, gap: 2 },
  optionTitle: { fontSize: 16, lineHeight: 21 },
  optionSub: { fontSize: 13, lineHeight: 18 },
});
