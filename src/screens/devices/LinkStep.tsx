/*
 * Presents the link of a newly created device in several forms: buttons that open it in a client,
 * text to copy, a QR code and an import page for a TV. As long as the link is pending, a notice
 * with a button to check again takes the place of all that. The connect prop carries the data,
 * while the addition's store carries what has happened to it: a running check, a client that
 * failed to open, a recent copy. Client launches and copies go through the addition; plain web
 * addresses are opened directly.
 */
import { StyleSheet, View } from 'react-native';
import type { SubscriptionDeviceConnect } from '@/api/endpoints/devices';
import { openExternal } from '@/core/openExternal';
import { useTranslation } from '@/i18n/useTranslation';
import { SvgXml } from '@/platform/svg';
import { Text } from '@/platform/text';
import { useStore } from '@/tools/store';
import { CRButton } from '@/ui/CRButton';
import { CREyebrow } from '@/ui/CREyebrow';
import { CRText } from '@/ui/CRText';
import { LiveRegion } from '@/ui/LiveRegion';
import { useRedesignTokens } from '@/ui/redesign';
import { Fonts, radius } from '@/ui/tokens';
import { isLinkPending, siteOf, sortClients, type DeviceAddition } from './deviceAddition';
import { Notice } from './Notice';
import { prepareQrSvg } from './qrSvg';

interface LinkStepProps {
  addition: DeviceAddition;
  connect: SubscriptionDeviceConnect;
}

/** The link of a new device, and the ways to bring it into another client. */
export function LinkStep({ addition, connect }: LinkStepProps) {
  const { t } = useTranslation();
  const { ink, accentInk, sunken } = useRedesignTokens();
  // These come from the store and not from connect, so they can change while the link stays the
  // same.
  const { isChecking, brokenClient, copied } = useStore(addition.state);
  // Returns before any address is read, so the code below can count on a link that is no longer
  // pending.
  if (isLinkPending(connect)) {
    return (
      <>
        <Notice
          icon="clock"
          tone="accent"
          title={t('devices.add.pendingTitle')}
          text={t('devices.add.pendingBody')}
        />
        <CRButton
          kind="soft"
          icon="refresh-cw"
          title={t('devices.add.checkAgain')}
          loading={isChecking}
          onPress={() => void addition.checkAgain()}
        />
      </>
    );
  }

  const { subscriptionUrl, tvImportUrl } = connect;
  // The markup is prepared before it reaches SvgXml. An empty result drops the picture and its
  // hint, and the link above still works.
  const qr = prepareQrSvg(connect.qrSvg);
  // Where nothing opens it, the user still has the link.
  const open = (url: string) => void openExternal(url).catch(() => undefined);
  // The sorted order matters: the client at index 0 gets the solid button and the others a soft
  // one. The failure text stands under the one client whose id matches brokenClient, and a client
  // without a download address gets no download link. The link may be shortened in the middle on
  // screen, but the copy button passes on the full address. The TV part shows only the site's name
  // in its texts and opens the full address.
  return (
    <>
      {sortClients(connect).map((client, index) => (
        <View key={client.id} style={styles.client}>
          <CRButton
            kind={index === 0 ? 'solid' : 'soft'}
            icon="external-link"
            title={t('devices.add.openIn', { app: client.name })}
            onPress={() => void addition.openClient(client)}
          />
          {brokenClient === client.id ? (
            <LiveRegion role="alert">
              <CRText tone="danger">{t('devices.add.openFailed', { app: client.name })}</CRText>
            </LiveRegion>
          ) : null}
          {client.downloadUrl ? (
            <Text
              role="link"
              style={[styles.download, { color: accentInk }]}
              onPress={() => open(client.downloadUrl)}
            >
              {t('devices.add.download', { app: client.name })}
            </Text>
          ) : null}
        </View>
      ))}
      <View style={[styles.card, { backgroundColor: sunken }]}>
        <CREyebrow>{t('devices.add.linkLabel')}</CREyebrow>
        <Text selectable numberOfLines={2} ellipsizeMode="middle" style={[styles.link, { color: ink }]}>
          {subscriptionUrl}
        </Text>
        <CRButton
          kind="soft"
          size="md"
          icon={copied === 'link' ? 'check' : 'copy'}
          title={t(copied === 'link' ? 'devices.add.copied' : 'devices.add.copyLink')}
          onPress={() => void addition.copy('link', subscriptionUrl)}
        />
      </View>
      {qr ? (
        <>
          <View accessible role="img" aria-label={t('devices.add.qrLabel')} style={styles.qr}>
            <SvgXml xml={qr} width={QR_SIZE} height={QR_SIZE} />
          </View>
          <CRText style={styles.centred}>{t('devices.add.qrHint')}</CRText>
        </>
      ) : null}
      {tvImportUrl ? (
        <>
          <CRText>{t('devices.add.tvHint', { site: siteOf(tvImportUrl) })}</CRText>
          <CRButton
            kind="ghost"
            title={t('devices.add.tvOpen', { site: siteOf(tvImportUrl) })}
            onPress={() => open(tvImportUrl)}
          />
        </>
      ) : null}
    </>
  );
}

/**
 * Declared below the component but read only during rendering, when the module has already been
 * evaluated. With the padding of 12 on each side, the white square measures 224.
 */
const QR_SIZE = 200;

/**
 * The white frame around the QR code is a fixed colour and not a theme token, so a dark theme
 * leaves it alone.
 */
const styles = StyleSheet.create({
  client: { gap: 6 },
  download: {
    alignSelf: 'center',
    paddingVertical: 8,
    paddingHorizontal: 12,
    fontSize: 14,
    lineHeight: 20,
    fontWeight: '600',
    fontFamily: Fonts.bodySemibold,
  },
  card: { gap: 10, padding: 16, borderRadius: radius.lg },
  link: { fontSize: 13, lineHeight: 18, fontFamily: Fonts.mono },
  // A camera needs dark on light, whatever the theme.
  qr: { alignSelf: 'center', padding: 12, borderRadius: radius.md, backgroundColor: '#FFFFFF' },
  centred: { textAlign: 'center' },
});
