/*
 * Keeps track of which surface is open above the gallery page and draws it. The page itself comes
 * from the children function, which receives the row of opening buttons and decides where to put
 * them. One state value holds the open surface, so two of them can't be open together, and closing
 * any of them sets it back to null.
 */
import { useState, type ReactNode } from 'react';
import { useTranslation } from '@/i18n/useTranslation';
import { showAlert } from '@/platform/alerts';
import { AccountActionDialog } from '../AccountActionDialog';
import { AdaptiveModal } from '../AdaptiveModal';
import { CRButton } from '../CRButton';
import { CRText } from '../CRText';
import { CRTextField } from '../CRTextField';
import { CRTitle } from '../CRTitle';
import { LanguageSheet } from '../LanguageSheet';
import { Toast } from '../Toast';
import { Section } from './Section';

/**
 * The list gives both the buttons and, through `as const`, the Surface type, so a new name needs
 * to be added only here and where it is drawn.
 */
const SURFACES = ['dialog', 'busy', 'sheet', 'languages', 'toast', 'alert'] as const;
type Surface = (typeof SURFACES)[number];

/** What lies above a page. */
export function Overlays({ children }: { children: (openers: ReactNode) => ReactNode }) {
  // The function form reads the address only on the first render. With `?open=sheet` the sheet is
  // open from the start; without the parameter get returns null and nothing is. The cast checks
  // nothing, but an unknown name matches none of the comparisons below.
  const [open, setOpen] = useState<Surface | null>(
    () => new URLSearchParams(window.location.search).get('open') as Surface | null,
  );
  const [code, setCode] = useState('');
  const { t } = useTranslation();
  const close = () => setOpen(null);
  const show = (surface: Surface) => {
    // An alert is drawn by the alert host and not from this state, so `open` is left alone.
    if (surface === 'alert') showAlert('Leave the account?', 'You can sign in again at any time.');
    else setOpen(surface);
  };

  // 'dialog' and 'busy' are two states of one dialog, and only the first shows an error. The toast
  // is mounted only while open, so each opening starts its time afresh.
  return (
    <>
      {children(
        <Section title="Above the page" row>
          {SURFACES.map((surface) => (
            <CRButton key={surface} size="md" kind="ghost" title={surface} onPress={() => show(surface)} />
          ))}
        </Section>,
      )}
      <AccountActionDialog
        visible={open === 'dialog' || open === 'busy'}
        busy={open === 'busy'}
        title={t('settings.languageSheetTitle')}
        message="The dialog asks one question, says in a sentence what follows from the answer, and offers a way back."
        action="Confirm"
        error={open === 'dialog' ? t('common.tryLater') : null}
        alternateAction={{ label: 'Do something else', onPress: close }}
        onClose={close}
        onConfirm={close}
      />
      <AdaptiveModal visible={open === 'sheet'} onClose={close} variant="sheet" keyboardAware scrollable>
        <CRTitle size="sm">A sheet</CRTitle>
        <CRText style={{ marginVertical: 12 }}>
          Drag it down by its upper edge, tap outside, or press Escape.
        </CRText>
        <CRTextField label="Promo code" value={code} onChangeText={setCode} placeholder="CORVATH" />
      </AdaptiveModal>
      <LanguageSheet visible={open === 'languages'} onClose={close} />
      {open === 'toast' ? (
        <Toast type="success" message="The device has been added to your account." onHide={close} />
      ) : null}
    </>
  );
}
