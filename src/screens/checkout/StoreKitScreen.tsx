/*
 * Sells subscriptions through StoreKit to an account's owner and asks others to sign in. The
 * catalogue names the product ids, StoreKit supplies their names and prices, and `purchaseInStore`
 * carries out both a purchase and a restore. Purchase, restore and the website link share one
 * `run`, and the outcome appears as a single message. After a successful purchase the session is
 * refreshed before the catalogue is read again.
 */
import { useFocusEffect, useNavigation } from '@react-navigation/native';
import { useQuery } from '@tanstack/react-query';
import { useCallback, useState } from 'react';
import { StyleSheet } from 'react-native';
import { fetchStoreCatalogue, purchaseInStore } from '@/commerce/storePurchase';
import { APP_STORE_LICENCE_URL, APP_STORE_SUBSCRIPTIONS_URL } from '@/core/appleLinks';
import { APP_CONFIG } from '@/core/config';
import { openExternal } from '@/core/openExternal';
import { appleDistribution, isAppStoreBuild } from '@/core/paymentPolicy';
import type { TextKey } from '@/i18n/textKey';
import { useTranslation } from '@/i18n/useTranslation';
import { StoreKitNativeModule, type StoreProduct } from '@/platform/storeKit';
import { useAuth } from '@/session/useAuth';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CRScreen } from '@/ui/CRScreen';
import { CRText } from '@/ui/CRText';
import { CRTopBar } from '@/ui/CRTopBar';
import { LiveRegion } from '@/ui/LiveRegion';
import { useOneAtATime } from '@/ui/useOneAtATime';

// A page that doesn't open leaves everything as it was.
const open = (url: string) => () => void openExternal(url).catch(() => undefined);

/** The plans of a build that sells through the App Store. */
export function StoreKitScreen() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { user, userRole, isGuestMode, refreshSessionAfterPurchase } = useAuth();
  // This one condition decides whether products are loaded, whether the store part is drawn and
  // whether the website link is asked about, so the three can't disagree.
  const isEligible = user !== null && userRole === 'owner' && !isGuestMode;
  const { data, isFetching, refetch } = useStoreProducts(isEligible, user?.id);
  const [message, setMessage] = useState<TextKey | null>(null);
  const { busy, run } = useOneAtATime();
  const canPayOnWebsite = useWebsiteLink(isEligible);

  // Called with a product id it buys that product; without one it is the restore button's action.
  const operate = (productId?: string) =>
    run(async () => {
      if (!StoreKitNativeModule) return;
      setMessage(null);
      const outcome = await purchaseInStore(StoreKitNativeModule, productId);
      if (outcome === 'active') {
        // The purchase stands; what can't be read now is read when a screen asks for it.
        await refreshSessionAfterPurchase().catch(() => undefined);
        // Not awaited, so the success message doesn't wait for the catalogue, which may now report
        // the new subscription.
        void refetch();
      }
      // An outcome such as 'active' becomes the key 'storekit.active'. An empty outcome passes
      // through as it is and leaves no message.
      setMessage(outcome && `storekit.${outcome}`);
    });
  const payOnWebsite = () =>
    run(async () => {
      setMessage(null);
      // Without `appleDistribution` the whole chain, `catch` included, is skipped and nothing
      // happens.
      await appleDistribution
        ?.openRussianPurchaseLink()
        .catch(() => setMessage('storekit.checkoutUnavailable'));
    });

  // A subscription that rules out buying here hides the products, even if some were loaded.
  // Products already loaded stay visible during a refetch; the loading or retry button stands in
  // when there are none. Restoring remains possible in all these cases.
  return (
    <CRScreen>
      <CRTopBar title={t('storekit.title')} onBack={() => navigation.goBack()} />
      {isEligible ? (
        <>
          {data?.hasAppleSubscription ? (
            <CRButton kind="soft" title={t('storekit.manage')} onPress={open(APP_STORE_SUBSCRIPTIONS_URL)} />
          ) : null}
          {data && !data.canPurchase ? (
            <Notice text={t('storekit.otherSubscription')} />
          ) : data?.products.length ? (
            data.products.map((product) => (
              <ProductCard
                key={product.id}
                product={product}
                isBusy={busy}
                onPress={() => void operate(product.id)}
              />
            ))
          ) : (
            <CRButton
              kind="soft"
              title={t(isFetching ? 'plans.loading' : 'common.retry')}
              disabled={isFetching || !StoreKitNativeModule}
              onPress={() => void refetch()}
            />
          )}
          {StoreKitNativeModule ? (
            <CRButton
              kind="ghost"
              title={t('storekit.restore')}
              disabled={busy}
              onPress={() => void operate()}
            />
          ) : null}
        </>
      ) : (
        <CRCard style={styles.card}>
          <CRText>{t('storekit.signIn')}</CRText>
          <CRButton
            title={t('auth.signIn')}
            onPress={() => navigation.navigate('AccountAccess', { intent: 'login' })}
          />
        </CRCard>
      )}
      {canPayOnWebsite ? (
        <CRButton
          kind="ghost"
          title={t('storekit.externalLink')}
          disabled={busy}
          onPress={() => void payOnWebsite()}
        />
      ) : null}
      {message ? <Notice text={t(message)} /> : null}
      <CRButton
        kind="ghost"
        size="md"
        title={t('about.privacyPolicy')}
        onPress={open(APP_CONFIG.privacyUrl)}
      />
      <CRButton kind="ghost" size="md" title={t('about.terms')} onPress={open(APP_STORE_LICENCE_URL)} />
    </CRScreen>
  );
}

interface ProductCardProps {
  product: StoreProduct;
  isBusy: boolean;
  onPress: () => void;
}

/**
 * The price is the store's own finished text, so it goes into the translations without formatting.
 * `isBusy` is shared, so all cards show loading during any operation.
 */
function ProductCard({ product: { name, description, price }, isBusy, onPress }: ProductCardProps) {
  const { t } = useTranslation();
  return (
    <CRCard accent style={styles.card}>
      <CRText tone="primary" strong>
        {name}
      </CRText>
      <CRText>{description}</CRText>
      <CRText>{t('storekit.monthlyRenewal', { price })}</CRText>
      <CRButton title={t('storekit.subscribe', { price })} loading={isBusy} onPress={onPress} />
    </CRCard>
  );
}

/**
 * The live region lets a screen reader announce a message that appears away from the focus.
 */
function Notice({ text }: { text: string }) {
  return (
    <LiveRegion role="alert">
      <CRText tone="primary">{text}</CRText>
    </LiveRegion>
  );
}

/**
 * The user's id is part of the key, so one account never sees the catalogue cached for another.
 * With retries off, a failure brings up the retry button at once.
 */
function useStoreProducts(isEligible: boolean, userId: string | number | undefined) {
  return useQuery({
    queryKey: ['storekit-catalog', userId],
    queryFn: async () => {
      const catalogue = await fetchStoreCatalogue();
      // Throwing turns a missing catalogue into a failed query. Returning nothing would look like
      // a successful load.
      if (!catalogue || !StoreKitNativeModule) throw new Error('StoreKit unavailable');
      // The ids have to come from the catalogue first, so the two requests can't run side by side.
      return { ...catalogue, products: await StoreKitNativeModule.products(catalogue.productIds) };
    },
    enabled: isEligible && StoreKitNativeModule !== undefined,
    staleTime: 0,
    retry: false,
    meta: { persist: false },
  });
}

/** Whether the purchase page on the website may be offered, asked each time the screen comes to the front. */
function useWebsiteLink(isEligible: boolean): boolean {
  // Starts as false and stays so if the question fails, so the link appears only after a clear
  // yes.
  const [isOffered, setOffered] = useState(false);
  useFocusEffect(
    useCallback(() => {
      if (!isEligible || !isAppStoreBuild || !appleDistribution) return;
      // An answer that arrives after the screen has lost focus is dropped; otherwise it would
      // bring back the link that the cleanup has just hidden.
      let isFocused = true;
      appleDistribution.canOpenRussianPurchaseLink().then(
        (canOpen) => isFocused && setOffered(canOpen),
        () => undefined,
      );
      // Runs on losing focus and when `isEligible` changes. Taking the offer back means that an
      // old yes doesn't show while the next question is open.
      return () => {
        isFocused = false;
        setOffered(false);
      };
    }, [isEligible]),
  );
  return isOffered;
}

const styles = StyleSheet.create({ card: { gap: 10 } });
