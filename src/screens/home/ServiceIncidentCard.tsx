/*
 * Shows a service incident as a compact card and, after a press, as a sheet with the full text and
 * the timeline of updates. The card owns the open flag and passes the sheet a callback that clears
 * it. Both parts take their colours from the same severity mapping, so they agree with each other.
 * Status is handled apart from severity: it picks the card's icon and the wording of the chip and
 * the timeline.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/platform/pressable';
import type { ServiceIncident } from '@/api/endpoints/telemetry';
import { openExternal } from '@/core/openExternal';
import { isTextKey } from '@/i18n/i18n';
import { useTranslation } from '@/i18n/useTranslation';
import { Text } from '@/platform/text';
import { AdaptiveModal } from '@/ui/AdaptiveModal';
import { CRButton } from '@/ui/CRButton';
import { CRChip } from '@/ui/CRChip';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { useRedesignTokens, type RedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { Fonts, radius } from '@/ui/tokens';

/** One trouble of the service; a press tells the whole story. */
export function ServiceIncidentCard({ incident }: { incident: ServiceIncident }) {
  // The sheet stays mounted beside the card and is shown or hidden through this flag, so each card
  // opens its own sheet.
  const [isOpen, setOpen] = useState(false);
  const tokens = useRedesignTokens();
  const { title, summary, status } = incident;
  // The icon's background is made by appending the alpha digits 1F to this colour, about 12%
  // opacity. That needs a six-digit hex token; a named or rgb() colour would give an invalid
  // string.
  const { color } = toneOf(incident.severity, tokens);
  return (
    <>
      <Pressable
        role="button"
        aria-label={`${title}. ${summary}`}
        onPress={() => setOpen(true)}
        style={({ pressed }) => [
          styles.card,
          { backgroundColor: tokens.card, borderColor: tokens.line },
          pressed && styles.pressed,
        ]}
      >
        <View style={[styles.icon, { backgroundColor: `${color}1F` }]}>
          <SvgIcon name={status === 'resolved' ? 'check' : 'activity'} size={18} color={color} />
        </View>
        <View style={styles.texts}>
          <Text numberOfLines={1} style={[styles.title, { color: tokens.ink }]}>
            {title}
          </Text>
          <Text numberOfLines={2} style={[styles.summary, { color: tokens.inkSoft }]}>
            {summary}
          </Text>
        </View>
        <SvgIcon name="chevron-right" size={18} color={tokens.inkDim} />
      </Pressable>
      <IncidentSheet incident={incident} visible={isOpen} onClose={() => setOpen(false)} />
    </>
  );
}

interface IncidentSheetProps {
  incident: ServiceIncident;
  visible: boolean;
  onClose: () => void;
}

/**
 * The chip names the overall status, while the timeline rows name the status each update had. The
 * body prefers details and falls back to summary when details is empty or absent.
 */
function IncidentSheet({ incident, visible, onClose }: IncidentSheetProps) {
  const { t } = useTranslation();
  const tokens = useRedesignTokens();
  const { title, summary, details, status, severity, actionUrl, updates } = incident;
  const { color, chip } = toneOf(severity, tokens);
  // Turns a raw status into display text for the chip and for each update.
  const statusText = (value: string) => {
    // The key is built at run time, so it is checked before translation. For 'resolved' it is
    // 'incidents.status.resolved'; a status with no such text is shown as it came.
    const key = `incidents.status.${value}`;
    return isTextKey(key) ? t(key) : value;
  };
  // Updates appear in the order they arrive, without sorting. The rail line is left out below the
  // last dot: three updates give lines at index 0 and 1 and none at 2. An empty list drops the
  // timeline with its margin, and an empty actionUrl drops the button.
  return (
    <AdaptiveModal variant="sheet" scrollable visible={visible} onClose={onClose} accessibilityLabel={title}>
      <CRChip tone={chip} style={styles.chip}>
        {statusText(status)}
      </CRChip>
      <CRTitle size="sm" heading style={styles.heading}>
        {title}
      </CRTitle>
      <CRText style={styles.body}>{details || summary}</CRText>
      {updates.length > 0 ? (
        <View style={styles.timeline}>
          {updates.map((update, index) => (
            <View key={index} style={styles.update}>
              <View style={styles.rail}>
                <View style={[styles.dot, { backgroundColor: color }]} />
                {index < updates.length - 1 ? (
                  <View testID="rail-line" style={[styles.railLine, { backgroundColor: tokens.line }]} />
                ) : null}
              </View>
              <View style={styles.updateTexts}>
                <CRText tone="primary" style={styles.updateStatus}>
                  {statusText(update.status)}
                </CRText>
                <CRText>{update.message}</CRText>
              </View>
            </View>
          ))}
        </View>
      ) : null}
      {actionUrl ? (
        <CRButton
          kind="ghost"
          title={t('incidents.openStatusPage')}
          onPress={() => {
            // A failed open is swallowed on purpose of the empty handler, which keeps it from
            // becoming an unhandled rejection; the sheet stays open either way.
            openExternal(actionUrl).catch(() => undefined);
          }}
          style={styles.action}
        />
      ) : null}
    </AdaptiveModal>
  );
}

/**
 * Maps a severity to a text colour and a chip tone. The parameter is a plain string, so an
 * unfamiliar value is possible and gets the accent colour with the neutral chip. The const
 * assertions keep the chip names as literal types, which lets the result be passed on as a tone.
 */
function toneOf(severity: string, { danger, good, warn, accent }: RedesignTokens) {
  switch (severity) {
    case 'major':
      return { color: danger, chip: 'danger' } as const;
    case 'resolved':
      return { color: good, chip: 'good' } as const;
    case 'degraded':
      return { color: warn, chip: 'warn' } as const;
    default:
      return { color: accent, chip: 'neutral' } as const;
  }
}

/**
 * The rail stretches to the height of its row, and railLine fills what the dot leaves. The space
 * between updates is therefore padding inside updateTexts: a margin between rows would break the
 * line.
 */
const styles = StyleSheet.create({
  card: {
    minHeight: 74,
    marginBottom: 8,
    paddingHorizontal: 14,
    paddingVertical: 12,
    borderRadius: radius.lg,
    borderWidth: StyleSheet.hairlineWidth,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
  },
  pressed: { opacity: 0.82, transform: [{ scale: 0.995 }] },
  icon: { width: 36, height: 36, borderRadius: 12, alignItems: 'center', justifyContent: 'center' },
  texts: { flex: 1, gap: 2 },
  title: { fontSize: 15, lineHeight: 20, fontWeight: '700', fontFamily: Fonts.bodySemibold },
  summary: { fontSize: 13, lineHeight: 18, fontFamily: Fonts.body },
  chip: { alignSelf: 'flex-start' },
  heading: { marginTop: 12 },
  body: { marginTop: 8 },
  timeline: { marginTop: 20 },
  update: { flexDirection: 'row', gap: 12 },
  rail: { width: 10, alignItems: 'center', paddingTop: 6 },
  dot: { width: 9, height: 9, borderRadius: 5 },
  railLine: { flex: 1, width: 2, marginTop: 4, borderRadius: 1 },
  updateTexts: { flex: 1, paddingBottom: 16 },
  updateStatus: { fontWeight: '600', fontFamily: Fonts.bodySemibold },
  action: { marginTop: 8 },
});
