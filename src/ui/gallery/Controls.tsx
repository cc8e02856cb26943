/*
 * Shows the kit's pressable controls, flags and icons in their different states, grouped into
 * sections. Most samples are frozen by fixed props and empty handlers, so a press changes nothing.
 * LiveToggle is the exception: it keeps its own state and walks through connecting and
 * disconnecting on timers.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { CRBigToggle } from '../CRBigToggle';
import { CRButton } from '../CRButton';
import { CRFlag } from '../CRFlag';
import { CRSwitch } from '../CRSwitch';
import { ICONS, type IconName } from '../icons';
import { useRedesignTokens } from '../redesign';
import { SecureBadge } from '../SecureBadge';
import { SvgIcon } from '../SvgIcon';
import { Section } from './Section';

export function Controls() {
  const { ink } = useRedesignTokens();
  // The last switch has no onValueChange, which is what disables it. The codes XX and eur show
  // what is left when there is no flag to draw. The icons come from the keys of ICONS, so a new
  // drawing appears here by itself.
  return (
    <>
      <Section title="Connection">
        <LiveToggle />
        <CRBigToggle on={false} connecting onPress={() => undefined} width={248} />
        <CRBigToggle on onPress={() => undefined} width={248} />
      </Section>
      <Section title="Buttons">
        <CRButton title="Connect" icon="power" />
        <CRButton kind="ink" title="Continue" />
        <CRButton kind="soft" title="Save access" icon="mail" />
        <CRButton kind="ghost" title="Already subscribed? Sign in" />
        <CRButton title="Not now" disabled />
        <CRButton title="Buying" loading />
        <View style={{ flexDirection: 'row', gap: 12 }}>
          <CRButton size="md" kind="soft" title="Later" style={{ flex: 1 }} />
          <CRButton size="md" title="Renew for a whole year" style={{ flex: 1 }} />
        </View>
        <SecureBadge />
      </Section>
      <Section title="Switches" row>
        <CRSwitch value onValueChange={() => undefined} accessibilityLabel="On" />
        <CRSwitch value={false} onValueChange={() => undefined} accessibilityLabel="Off" />
        <CRSwitch value={false} accessibilityLabel="Disabled" />
      </Section>
      <Section title="Flags" row>
        {['de', 'nl', 'US', 'JP', 'br', 'XX', 'eur'].map((code) => (
          <CRFlag key={code} code={code} />
        ))}
        <CRFlag emoji="⚡" />
        <CRFlag code="fi" size={64} />
      </Section>
      <Section title="Icons" row>
        {(Object.keys(ICONS) as IconName[]).map((name) => (
          <SvgIcon key={name} name={name} color={ink} />
        ))}
      </Section>
    </>
  );
}

/** Behaves like the one on the home screen: connecting takes a while and can be called off. */
function LiveToggle() {
  const [state, setState] = useState<'off' | 'connecting' | 'on' | 'disconnecting'>('off');
  const press = () => {
    // A press while connecting calls the attempt off at once, without passing through
    // 'disconnecting'.
    if (state === 'connecting') {
      setState('off');
      return;
    }
    // Only 'on' leads towards 'off'. A press during 'disconnecting' therefore starts to connect
    // again.
    const [during, after] =
      state === 'on' ? (['disconnecting', 'off'] as const) : (['connecting', 'on'] as const);
    setState(during);
    // The timer moves on only if the state is still the one it was started for. Called off after
    // 1000 ms, the state is 'off' when the 2500 ms are up, and it stays 'off' instead of jumping
    // to 'on'.
    setTimeout(() => setState((now) => (now === during ? after : now)), during === 'connecting' ? 2500 : 600);
  };
  // The toggle still counts as on while disconnecting, and becomes off only when that ends.
  return (
    <CRBigToggle
      on={state === 'on' || state === 'disconnecting'}
      connecting={state === 'connecting'}
      disconnecting={state === 'disconnecting'}
      cancellable
      onPress={press}
    />
  );
}
