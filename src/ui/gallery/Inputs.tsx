/*
 * Shows the text fields and the code inputs in their variants. Samples of a kind share one piece
 * of state, so typing in one also shows how the others draw the same value.
 */
import { useState } from 'react';
import { CRCodeInput } from '../CRCodeInput';
import { CRTextField } from '../CRTextField';
import { OtpDigitRowInner } from '../OtpDigitRowInner';
import { TextFieldInner } from '../TextFieldInner';
import { Section } from './Section';

export function Inputs() {
  // Shared by the e-mail field and the first device name field; the remaining fields have a fixed
  // value or keep their own.
  const [text, setText] = useState('');
  // Starts partly filled, so that both filled and empty places can be seen: with a length of 4,
  // one is left.
  const [code, setCode] = useState('123');
  return (
    <>
      <Section title="Text fields">
        <CRTextField
          label="E-mail"
          keyboardType="email-address"
          placeholder="you@example.com"
          value={text}
          onChangeText={setText}
        />
        <CRTextField label="Read-only" value="you@example.com" editable={false} />
        <TextFieldInner label="Device name" value={text} onChangeText={setText} hint="Up to 40 characters" />
        <TextFieldInner label="Device name" defaultValue="Phone" error="This name is taken" hint="unseen" />
        <TextFieldInner variant="underline" placeholder="Underline" />
      </Section>
      <Section title="Codes">
        <CRCodeInput value={code} onChangeText={setCode} />
        <CRCodeInput value={code} onChangeText={setCode} length={4} prefix="CV-" />
        <OtpDigitRowInner value={code} onChange={setCode} />
        <OtpDigitRowInner value={code} onChange={setCode} variant="invite" />
        <OtpDigitRowInner value={code} onChange={setCode} length={8} />
      </Section>
    </>
  );
}
