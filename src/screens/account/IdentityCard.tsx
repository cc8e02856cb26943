/*
 * Shows who is signed in, with an initial, a name and a contact, and lets the name be changed in
 * place. The card holds just the switch between reading and editing; the form keeps the typed text
 * and the error itself and is mounted anew for each edit. Saving sends the name, merges the answer
 * into the session's user and then closes the form, and the card shows the new name from the
 * `user` it is given.
 */
import { useState, type ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { apiService } from '@/api/apiService';
import type { User } from '@/core/records';
import { storage } from '@/core/storage';
import type { TextKey } from '@/i18n/textKey';
import { useTranslation } from '@/i18n/useTranslation';
import { Pressable } from '@/platform/pressable';
import { useAuth } from '@/session/useAuth';
import { asRecord } from '@/tools/jsonRecord';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CRText } from '@/ui/CRText';
import { addressLines } from '@/ui/lineBreaks';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { TextFieldInner } from '@/ui/TextFieldInner';
import { Fonts } from '@/ui/tokens';
import { useOneAtATime } from '@/ui/useOneAtATime';
import { chosenName, displayName } from './profileTexts';

/**
 * Measured after trimming, in UTF-16 units: " A " counts as 1 and is refused, while a single emoji
 * that takes two units passes.
 */
const LEAST_NAME_LENGTH = 2;
/**
 * Enforced by the text field alone, on the untrimmed text; `save` does not check it again.
 */
const MOST_NAME_LENGTH = 40;

interface IdentityCardProps {
  user: User | null;
  isGuestView: boolean;
  /** False for a member of somebody else's plan, who would rename its owner. */
  canRename: boolean;
  /**
   * Drawn at the bottom of the card, below the form or the hint.
   */
  children?: ReactNode;
}

/** Who is signed in, and the name to change. */
export function IdentityCard({ user, isGuestView, canRename, children }: IdentityCardProps) {
  const { t } = useTranslation();
  const { ink, inkSoft, accentInk, accentWash } = useRedesignTokens();
  const [isEditing, setEditing] = useState(false);
  // Empty when no name was chosen. That is kept apart from `shown`, which may be a substitute: the
  // softer colour, the second line and the hint all depend on `name`, and the form starts from it,
  // so a substitute is not offered for editing.
  const name = chosenName(user);
  const shown = displayName(user, isGuestView, t);

  // Spreading the text splits it by code points, so a first character made of two UTF-16 units is
  // not cut in half; a blank text gives "C". The contact uses `||`, so an empty email falls
  // through to the Telegram id and then to the fallback text. The pen and the hint are hidden
  // during editing.
  return (
    <CRCard padding={14} style={styles.card}>
      <View style={styles.head}>
        <View aria-hidden style={[styles.avatar, { backgroundColor: accentWash }]}>
          <CRText style={[styles.letter, { color: accentInk }]}>
            {[...shown.trim()][0]?.toUpperCase() ?? 'C'}
          </CRText>
        </View>
        <View style={styles.texts}>
          <CRText numberOfLines={name ? 1 : 2} style={[styles.name, { color: name ? ink : inkSoft }]}>
            {shown}
          </CRText>
          <CRText numberOfLines={3} style={styles.contact}>
            {addressLines(user?.email || user?.telegramId || t('profile.identitySubFallback'))}
          </CRText>
        </View>
        {canRename && !isEditing ? (
          <Pressable
            role="button"
            aria-label={t('profile.editNameA11y')}
            onPress={() => setEditing(true)}
            style={({ pressed }) => [styles.edit, pressed && styles.pressed]}
          >
            <SvgIcon name="edit-2" size={18} color={inkSoft} />
          </Pressable>
        ) : null}
      </View>
      {isEditing ? <NameForm name={name} onDone={() => setEditing(false)} /> : null}
      {canRename && !isEditing && !name ? (
        <CRText tone="tertiary">{t('profile.nameHintMissing')}</CRText>
      ) : null}
      {children}
    </CRCard>
  );
}

function NameForm({ name, onDone }: { name: string; onDone: () => void }) {
  const { t } = useTranslation();
  const { updateUser } = useAuth();
  const { busy, run } = useOneAtATime();
  // Takes the name once, at mount. Cancelling unmounts the form, so the edit is lost and the next
  // one starts from the current name.
  const [edited, setEdited] = useState(name);
  const [errorKey, setErrorKey] = useState<TextKey | null>(null);

  // Leaves by one of four ways: too short, session changed, not saved, or saved. The form closes
  // from here in the last case alone, so after an error the typed text is still there.
  const save = async () => {
    const wanted = edited.trim();
    if (wanted.length < LEAST_NAME_LENGTH) return setErrorKey('profile.nameTooShort');
    setErrorKey(null);
    // Taken before the request, so the check after the await compares with the session that sent
    // it. If the session has changed, neither the user nor the form is touched.
    const isCurrent = storage.sameSession();
    const answer = await apiService.updateUserName(wanted);
    if (!isCurrent()) return;
    // Falsy both for a failed answer and for data that `asRecord` does not accept, so the two
    // share one error.
    const changes = answer.success && asRecord(answer.data);
    if (!changes) return setErrorKey('profile.nameSaveFailed');
    // Works on the latest user rather than on the one at the time of the press, and leaves a
    // missing user missing. The name comes last and wins over the answer: if that still carried
    // "Ann" after "Anna" was sent, "Anna" is kept.
    updateUser((user) => user && { ...user, ...changes, name: wanted });
    onDone();
  };

  // The keyboard's done key and the button go through the same `run`. Typing clears the error,
  // since it was about the earlier text.
  return (
    <View style={styles.form}>
      <TextFieldInner
        value={edited}
        onChangeText={(text) => {
          setEdited(text);
          setErrorKey(null);
        }}
        placeholder={t('profile.namePlaceholder')}
        error={errorKey ? t(errorKey) : undefined}
        maxLength={MOST_NAME_LENGTH}
        editable={!busy}
        autoFocus
        returnKeyType="done"
        onSubmitEditing={() => void run(save)}
      />
      <View style={styles.buttons}>
        <CRButton
          kind="ghost"
          size="md"
          title={t('common.cancel')}
          disabled={busy}
          onPress={onDone}
          style={styles.button}
        />
        <CRButton
          size="md"
          title={t('common.save')}
          loading={busy}
          onPress={() => void run(save)}
          style={styles.button}
        />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  card: { gap: 12 },
  head: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  avatar: { width: 44, height: 44, borderRadius: 14, alignItems: 'center', justifyContent: 'center' },
  letter: { fontSize: 19, lineHeight: 24, fontWeight: '700', fontFamily: Fonts.displayBold },
  texts: { flex: 1 },
  name: { fontSize: 17, lineHeight: 22, fontWeight: '700', fontFamily: Fonts.bodySemibold },
  contact: { fontSize: 13, lineHeight: 18 },
  edit: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
  pressed: { opacity: 0.6 },
  form: { gap: 12 },
  buttons: { flexDirection: 'row', gap: 10 },
  button: { flex: 1 },
});
