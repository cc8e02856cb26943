/*
 * Draws a sheet of sign-in methods from one state object that a flow publishes. The parts call the
 * flow's methods and wait for the next published state; the typed code is the one thing a part
 * keeps for itself. The state's `stage` picks the part: wait, unknown outcome, confirmation, list,
 * or the plain contacts for whatever is left. The flow is made once per mount, opened by an effect
 * and closed on unmount. A receipt in the state causes the user to be read again, so that the
 * profile follows the unlink.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { apiService } from '@/api/apiService';
import { accessOperationScope } from '@/core/operationScope';
import type { User } from '@/core/records';
import { storage } from '@/core/storage';
import { useTranslation } from '@/i18n/useTranslation';
import {
  canDiscard,
  CLOSED_FLOW,
  createIdentityManagementFlow,
  isOutdated,
  type IdentityFlowState,
} from '@/session/identityFlow';
import { identityOperations } from '@/session/identityOperations';
import { useAuth } from '@/session/useAuth';
import { AdaptiveModal } from '@/ui/AdaptiveModal';
import { CRButton } from '@/ui/CRButton';
import { CRRows } from '@/ui/CRRows';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { InlineBanner } from '@/ui/InlineBanner';
import { addressLines } from '@/ui/lineBreaks';
import { OtpDigitRowInner } from '@/ui/OtpDigitRowInner';
import { Waiting } from '@/ui/Waiting';

/**
 * Taken from the factory, so the parts follow its methods without a second declaration.
 */
type Flow = ReturnType<typeof createIdentityManagementFlow>;

/** The owner's sign-in methods, one of which may be unlinked with a code. Made anew for another user. */
export function AccountIdentitiesDialog({ onClose }: { onClose: () => void }) {
  const { t } = useTranslation();
  const { user } = useAuth();
  // Begins as loading and busy because the effect opens the flow after the first render. A stage
  // not named in the branches below would show the contacts for that moment.
  const [state, setState] = useState<IdentityFlowState>({ ...CLOSED_FLOW, stage: 'loading', busy: true });
  // The initializer runs once per mount, which keeps one flow through all renders. `setState`
  // keeps its identity, so the flow can hold it as `publish` for its whole life.
  const [flow] = useState(() =>
    createIdentityManagementFlow({
      scope: accessOperationScope,
      journal: identityOperations,
      enabled: apiService.accountIdentitiesSupported,
      send: apiService.accessOperationRequest,
      publish: setState,
    }),
  );
  // `flow.close` is handed over as a bare function to serve as the cleanup, so it must work
  // without `this`. The same goes for `flow.sendCode` and `flow.discard` further down.
  useEffect(() => {
    void flow.open();
    return flow.close;
  }, [flow]);
  // Undefined until an operation has a receipt, and until then the hook does nothing.
  useUserWithout(state.intent?.receipt?.operation_id);

  const { stage, error, inventory, intent } = state;
  // An inventory that was read but is empty does not count as a list; it goes to `Contacts`, which
  // has its own text for it.
  const isList = stage === 'list' && inventory !== null && inventory.identities.length > 0;
  // The success banner needs both the list stage and a receipt, so it is gone once another method
  // is being confirmed. `identity_management_unavailable` gets no error banner; without an
  // inventory the contacts part already says that the methods can just be read.
  return (
    <AdaptiveModal
      visible
      variant="sheet"
      keyboardAware
      scrollable
      accessibilityLabel={t('identities.title')}
      onClose={onClose}
    >
      <View style={styles.content}>
        <CRTitle size="sm" heading>
          {t('identities.title')}
        </CRTitle>
        {stage === 'list' && intent?.receipt ? (
          <InlineBanner type="success" message={t('identities.succeeded')} style={styles.banner} />
        ) : null}
        {stage === 'loading' ? (
          <Waiting text={t('common.loading')} />
        ) : stage === 'pending' ? (
          <Pending flow={flow} busy={state.busy} />
        ) : stage === 'confirm' || stage === 'code' ? (
          <Confirmation flow={flow} state={state} />
        ) : isList ? (
          <Identities flow={flow} state={state} />
        ) : (
          <Contacts flow={flow} state={state} user={user} />
        )}
        {error && error !== 'identity_management_unavailable' ? (
          <InlineBanner type="error" message={t(`identities.errors.${error}`)} style={styles.banner} />
        ) : null}
        <CRButton kind="ghost" size="md" title={t('common.close')} onPress={onClose} />
      </View>
    </AdaptiveModal>
  );
}

/** After an unlink the profile shows the account as it is now. */
function useUserWithout(operationId: string | undefined): void {
  const { user, updateUser } = useAuth();
  // An effect event sees the latest user without being a dependency, so a change of the profile
  // does not cause another read. Ids are compared as text, which makes 7 and "7" equal; an answer
  // about another user is dropped.
  const apply = useEffectEvent((next: User) => {
    if (String(next.id) === String(user?.id)) updateUser(next);
  });
  useEffect(() => {
    if (!operationId) return;
    // Two guards for one answer: `isOpen` ends with the dialog or with a newer operation,
    // `isCurrent` with the session. A failed read leaves the profile as it was.
    let isOpen = true;
    const isCurrent = storage.sameSession();
    void apiService.getUser().then((answer) => {
      if (answer.success && isOpen && isCurrent()) apply(answer.data);
    });
    return () => {
      isOpen = false;
    };
  }, [operationId]);
}

interface PartProps {
  flow: Flow;
  state: IdentityFlowState;
}

function Identities({ flow, state }: PartProps) {
  const { t } = useTranslation();
  // Safe to assert because the dialog draws this part just when the inventory has at least one
  // entry.
  const { identities } = state.inventory!;
  // With a single method left there is no unlink button, even if `can_unlink` is true, and a hint
  // takes its place. With two methods, each one that has `can_unlink` gets a button.
  const isLast = identities.length < 2;
  return (
    <>
      <CRText>{t('identities.explanation')}</CRText>
      {identities.map(({ identity_id, provider, label, can_unlink }) => {
        // The label is left out below when it merely repeats this name.
        const name = t(`identities.${provider}`);
        return (
          <View key={identity_id} style={styles.identity}>
            <View style={styles.texts}>
              <CRText tone="primary" strong>
                {name}
              </CRText>
              {label === name ? null : <CRText>{addressLines(label)}</CRText>}
            </View>
            {can_unlink && !isLast ? (
              <CRButton
                kind="soft"
                size="md"
                title={t('identities.unlink')}
                disabled={state.busy}
                onPress={() => void flow.select(identity_id)}
              />
            ) : null}
          </View>
        );
      })}
      {isLast ? <CRText>{t('identities.lastHint')}</CRText> : null}
    </>
  );
}

/** What the profile knows, while there is no verified list. */
function Contacts({ flow, state, user }: PartProps & { user: User | null }) {
  // A null inventory means that no list was read, an empty one that there is nothing in it, and
  // the two have different texts. A contact the user lacks is passed to the rows as `false`. Retry
  // opens the same flow again instead of making a new one.
  const { t } = useTranslation();
  return (
    <>
      <CRText>{t(state.inventory ? 'identities.empty' : 'identities.readOnly')}</CRText>
      <View>
        <CRRows
          rows={[
            Boolean(user?.email) && { icon: 'mail', label: t('identities.email'), value: user!.email! },
            Boolean(user?.telegramId) && {
              icon: 'telegram',
              label: t('identities.telegram'),
              value: t('identities.connected'),
            },
          ]}
        />
      </View>
      <CRButton
        kind="soft"
        size="md"
        title={t('common.retry')}
        disabled={state.busy}
        onPress={() => void flow.open()}
      />
    </>
  );
}

/**
 * Serves both the `confirm` and the `code` stage and stays mounted between them, so the typed code
 * would outlive the change of stage if nothing emptied it.
 */
function Confirmation({ flow, state }: PartProps) {
  const { t } = useTranslation();
  const [code, setCode] = useState('');
  const { busy, intent, inventory, stage } = state;
  // Finds the label by the id in the intent. If the inventory is missing or no longer holds that
  // id, a general wording stands in.
  const identity = inventory?.identities.find(
    ({ identity_id }) => identity_id === intent?.payload.identity_id,
  );
  const name = identity?.label ?? t('identities.selectedMethod');
  /** Empties the code field: what was typed there belongs to the request before. */
  const anew = (act: () => Promise<void>) => () => {
    // Emptying the field does not touch the code being sent: `confirm` holds the value of its own
    // render. With "123456" typed, `flow.confirm` still gets "123456" although the field is
    // cleared first.
    setCode('');
    void act();
  };
  const confirm = anew(() => flow.confirm(code));
  // An outdated state loses the buttons to send and to confirm, and what may remain is to discard
  // the intent. Sending and resending are the same call; the second is drawn once the stage is
  // `code`. The confirm button waits for exactly six characters.
  return (
    <>
      <CRText>{t('identities.confirmExplanation', { name })}</CRText>
      {isOutdated(state) ? null : stage === 'confirm' ? (
        <CRButton title={t('accessReplacement.sendCode')} loading={busy} onPress={anew(flow.sendCode)} />
      ) : (
        <>
          <CRText>{t('identities.codeHint')}</CRText>
          <OtpDigitRowInner value={code} onChange={setCode} autoFocus={!busy} onSubmit={confirm} />
          <CRButton
            title={t('identities.confirmUnlink')}
            loading={busy}
            disabled={code.length !== 6}
            onPress={confirm}
          />
          <CRButton
            kind="soft"
            size="md"
            title={t('accessReplacement.resend')}
            disabled={busy}
            onPress={anew(flow.sendCode)}
          />
        </>
      )}
      {canDiscard(intent) ? (
        <CRButton
          kind="soft"
          size="md"
          title={t('identities.discard')}
          disabled={busy}
          onPress={anew(flow.discard)}
        />
      ) : null}
    </>
  );
}

/**
 * Shown while the outcome of a request is unknown. Neither button changes anything here: the part
 * goes away when the flow publishes another stage. While the flow is busy the second button is
 * disabled, so the request is not repeated during a refresh.
 */
function Pending({ flow, busy }: { flow: Flow; busy: boolean }) {
  const { t } = useTranslation();
  return (
    <>
      <InlineBanner type="warning" message={t('identities.unknown')} style={styles.banner} />
      <CRButton title={t('accessOperation.refresh')} loading={busy} onPress={() => void flow.refresh()} />
      <CRButton
        kind="soft"
        size="md"
        title={t('identities.retrySameRequest')}
        disabled={busy}
        onPress={() => void flow.retrySameRequest()}
      />
    </>
  );
}

/**
 * The gap of `content` does the spacing, so banners get no vertical margin of their own.
 */
const styles = StyleSheet.create({
  content: { gap: 12 },
  banner: { marginVertical: 0 },
  identity: { flexDirection: 'row', alignItems: 'center', gap: 12, minHeight: 56 },
  texts: { flex: 1 },
});
