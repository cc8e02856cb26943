import { StyleSheet, View } from 'react-native';
import { getI18nLanguage } from '@/i18n/i18n';
import { useTranslation } from '@/i18n/useTranslation';
import { Text } from '@/platform/text';
import { useRedesignTokens } from './redesign';
import { SvgIcon } from './SvgIcon';
import { Fonts } from './tokens';

/** The line that says who secures a payment. A caption of its own comes from the backend, in Russian only. */
export function SecureBadge({ caption }: { caption?: string }) {
  const { inkSoft } = useRedesignTokens();
  const { t } = useTranslation();
  const text = caption && getI18nLanguage() === 'ru' ? caption : t('trust.secureBadgeCaption');
  return (
    <Text textBreakStrategy="balanced" style={[styles.text, { color: inkSoft }]}>
      {/* Within the text, so that it stays with the first word when the line breaks. */}
      <View style={styles.lock}>
        <SvgIcon name="lock" size={15} color={inkSoft} />
      </View>
      {text}
    </Text>
  );
}

const styles = StyleSheet.create({
  text: { fontSize: 12.5, lineHeight: 17, textAlign: 'center', fontFamily: Fonts.body },
  lock: { width: 22, transform: [{ translateY: 3 }] },
});
