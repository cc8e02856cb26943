/*
 * Shows the gift catalogue, already queried by its caller, as a radio group and leads on to the
 * checkout with the picked product. The middle of the section holds one of four things: a
 * placeholder while loading, a request to save the account, a load failure with a retry, or the
 * products. Just the id of the pick is kept as state. The product is looked up in the current data
 * at each render, and that one result marks the row, gives the button its price and travels to the
 * checkout.
 */
import { useNavigation } from '@react-navigation/native';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import type { GiftProduct } from '@/api/commerceRecords';
import { orderPrice } from '@/i18n/formatting';
import { useTranslation } from '@/i18n/useTranslation';
import { Pressable } from '@/platform/pressable';
import { GiftCatalogError, type useGiftCatalogQuery } from '@/queries/gifts';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CREyebrow } from '@/ui/CREyebrow';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { InlineBanner } from '@/ui/InlineBanner';
import { LoadFailure } from '@/ui/LoadFailure';
import { useRedesignTokens } from '@/ui/redesign';
import { useLargeText } from '@/ui/textScaling';
import { radius } from '@/ui/tokens';
import { Waiting } from '@/ui/Waiting';

interface GiftShopProps {
  catalog: ReturnType<typeof useGiftCatalogQuery>;
  /** The account shares somebody else's subscription: it may look, but not buy. */
  isMember: boolean;
}

/** The gifts that can be bought. */
export function GiftShop({ catalog, isMember }: GiftShopProps) {
  const { t } = useTranslation();
  const navigation = useNavigation();
  // Null until a row is pressed. Because the id is kept and not the product, a refetch that brings
  // a new price can't leave the old object in use.
  const [chosenId, setChosenId] = useState<string | null>(null);
  // Missing data becomes an empty list, so the lookup below yields undefined and the button is
  // disabled instead of failing.
  const products = catalog.data ?? [];
  // Null and an id that has left the list both fall back to the first product. With gifts a and b,
  // null gives a, the id of b gives b, and once b is gone a is chosen again.
  const product = products.find(({ id }) => id === chosenId) ?? products[0];
  const needsIdentity = GiftCatalogError.needsIdentity(catalog.error);

  // The identity case is tested before the general error because it is read from the same
  // `catalog.error`; the other way round its card would give way to the load failure.
  return (
    <View style={styles.section}>
      <CREyebrow>{t('gifts.chooseDuration')}</CREyebrow>
      {catalog.isLoading ? (
        <Waiting style={styles.loading} />
      ) : needsIdentity ? (
        <CRCard style={styles.card}>
          <CRTitle size="sm">{t('gifts.identityRequiredTitle')}</CRTitle>
          <CRText>{t('gifts.identityRequiredBody')}</CRText>
          <CRButton
            title={t('accountAccess.saveAccount')}
            onPress={() => navigation.navigate('AccountAccess', { intent: 'save' })}
          />
        </CRCard>
      ) : catalog.isError || !product ? (
        <LoadFailure
          text={t('gifts.catalogError')}
          isRetrying={catalog.isFetching}
          onRetry={() => void catalog.refetch()}
        />
      ) : (
        <View role="radiogroup" aria-label={t('gifts.chooseDuration')} style={styles.products}>
          {products.map((one) => (
            <Product
              key={one.id}
              product={one}
              isChosen={one === product}
              onChoose={() => setChosenId(one.id)}
            />
          ))}
        </View>
      )}
      {isMember ? <InlineBanner message={t('gifts.childBuyNotice')} style={styles.notice} /> : null}
      {needsIdentity ? null : (
        <CRButton
          title={
            product ? t('gifts.continueFor', { amount: orderPrice(product.amountRub) }) : t('common.continue')
          }
          disabled={!product || isMember}
          onPress={() => product && navigation.navigate('GiftCheckout', { product })}
        />
      )}
    </View>
  );
}

interface ProductProps {
  product: GiftProduct;
  /**
   * The parent compares objects of one list, so a row is checked even before the first press.
   */
  isChosen: boolean;
  onChoose: () => void;
}

function Product({ product, isChosen, onChoose }: ProductProps) {
  const { t } = useTranslation();
  const { accent, accentInk, accentWash, card, line } = useRedesignTokens();
  const isLarge = useLargeText();
  // Later entries of the style list win: for large text `stacked` turns the row into a column and
  // cuts its gap from 12 to 6.
  return (
    <Pressable
      role="radio"
      aria-checked={isChosen}
      onPress={onChoose}
      style={({ pressed }) => [
        styles.product,
        isLarge && styles.stacked,
        { backgroundColor: isChosen ? accentWash : card, borderColor: isChosen ? accent : line },
        pressed && styles.pressed,
      ]}
    >
      <View style={styles.about}>
        <CRText strong tone="primary" style={styles.title}>
          {product.title}
        </CRText>
        <CRText style={styles.terms}>{t('gifts.oneTimeNoRenewal')}</CRText>
      </View>
      <CRText strong tone="primary" style={[styles.price, isChosen && { color: accentInk }]}>
        {t('gifts.priceRub', { amount: orderPrice(product.amountRub) })}
      </CRText>
    </Pressable>
  );
}

/**
 * The loading height follows from the rows: three at the minimum of 68 and two gaps of 8 make 220.
 * Change these numbers together.
 */
const styles = StyleSheet.create({
  section: { gap: 12, marginTop: 4 },
  // As high as three gifts, so that the button below stays where it is.
  loading: { height: 220 },
  card: { gap: 12 },
  products: { gap: 8 },
  product: {
    minHeight: 68,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingVertical: 12,
    paddingHorizontal: 16,
    borderRadius: radius.md,
    borderWidth: 1.5,
  },
  stacked: { flexDirection: 'column', alignItems: 'flex-start', gap: 6 },
  pressed: { opacity: 0.8 },
  about: { flexGrow: 1, flexShrink: 1, gap: 2 },
  title: { fontSize: 16, lineHeight: 22 },
  terms: { fontSize: 13, lineHeight: 18 },
  price: { flexShrink: 0, fontSize: 18, lineHeight: 24, fontVariant: ['tabular-nums'] },
  notice: { marginVertical: 0 },
});
