/*
 * Shows the kit's passive pieces: titles, text tones, cards, rows, chips, banners and loading
 * placeholders. Where a component has a fixed set of tones or types, the samples are mapped from a
 * list of them, so each is drawn with the same words and can be compared. The only state is one
 * flag that makes the sample switch work.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { CRCard } from '../CRCard';
import { CRChip } from '../CRChip';
import { CRRow } from '../CRRow';
import { CRSelectionMark } from '../CRSelectionMark';
import { CRSwitch } from '../CRSwitch';
import { CRText } from '../CRText';
import { CRTitle } from '../CRTitle';
import { InlineBanner } from '../InlineBanner';
import { useRedesignTokens } from '../redesign';
import { Shimmer } from '../Shimmer';
import { Section } from './Section';

export function Surfaces() {
  // The inverted card needs its text colour set by hand, from the theme's paper colour.
  const { paper } = useRedesignTokens();
  // Drives both the kill switch row and the selection mark in the last row, so flipping the switch
  // shows the mark in both states.
  const [on, setOn] = useState(true);
  // `as const` keeps the listed tones and types as literals, so one that the component doesn't
  // accept fails to compile. The card around the rows drops its own padding and sets only 18 at
  // the sides, which leaves the vertical spacing to the rows. The long payment value is there to
  // show how a row copes with text that doesn't fit on one line, and `last` marks the row that
  // ends the list. The first Shimmer has no props and so shows the default size.
  return (
    <>
      <Section title="Titles and text">
        <CRTitle size="xl">Safe</CRTitle>
        <CRTitle size="lg">Your connection is private</CRTitle>
        <CRTitle>Your connection is private</CRTitle>
        <CRTitle size="sm">Your connection is private</CRTitle>
        {(['primary', 'secondary', 'tertiary', 'accent', 'success', 'danger'] as const).map((tone) => (
          <CRText key={tone} tone={tone}>
            {tone}: nobody on this network can read what you send.
          </CRText>
        ))}
      </Section>
      <CRText strong>A name, or the words that count</CRText>
      <Section title="Cards">
        <CRCard>
          <CRTitle size="sm">Plain</CRTitle>
          <CRText>The surface of most things.</CRText>
        </CRCard>
        <CRCard alt>
          <CRText>Alternate, beside plain ones.</CRText>
        </CRCard>
        <CRCard accent>
          <CRText tone="accent">Accent, for the one thing to do now.</CRText>
        </CRCard>
        <CRCard ink>
          <CRText style={{ color: paper }}>Inverted.</CRText>
        </CRCard>
      </Section>
      <Section title="Rows">
        <CRCard padding={0} style={{ paddingHorizontal: 18 }}>
          <CRRow icon="globe" label="Language" value="English" onPress={() => undefined} />
          <CRRow
            icon="shield"
            label="Kill switch"
            sub="Blocks traffic while the tunnel is down"
            right={<CRSwitch value={on} onValueChange={setOn} accessibilityLabel="Kill switch" />}
          />
          <CRRow icon="devices" label="Address" value="198.51.100.24" monoValue />
          <CRRow
            icon="credit-card"
            label="Payment method"
            sub="Charged on the first of each month"
            value="Card ending in 4242, valid until 2031"
            onPress={() => undefined}
          />
          <CRRow icon="star" label="Chosen" right={<CRSelectionMark selected={on} />} last />
        </CRCard>
      </Section>
      <Section title="Chips" row>
        {(['neutral', 'good', 'accent', 'warn', 'danger'] as const).map((tone) => (
          <CRChip key={tone} tone={tone}>
            {tone} 24 ms
          </CRChip>
        ))}
      </Section>
      <Section title="Banners">
        <View>
          {(['info', 'success', 'warning', 'error'] as const).map((type) => (
            <InlineBanner
              key={type}
              type={type}
              message={`${type}: your plan ends in three days. Renew it to stay connected.`}
            />
          ))}
        </View>
      </Section>
      <Section title="Loading">
        <Shimmer />
        <Shimmer width="60%" />
        <Shimmer height={72} borderRadius={22} />
      </Section>
    </>
  );
}
