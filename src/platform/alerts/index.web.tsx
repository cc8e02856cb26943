/*
 * Shows alerts in the browser as modal dialogs, one at a time. `showAlert` only appends to a
 * shared queue; the mounted `AlertHost` draws the first entry, and answering it removes that
 * entry, which brings up the next. Alerts asked for while no host is mounted stay in the queue
 * until there is one.
 */
import { useLayoutEffect, useRef } from 'react';
import { createStore, useStore } from '@/tools/store';
import { appearance } from '../appearance';
import { backKey } from '../backKey';
import type { AlertButton, ShowAlert } from './types';

export type { AlertButton, ShowAlert } from './types';

interface PendingAlert {
  id: number;
  title: string;
  message?: string;
  buttons: AlertButton[];
}

/** Alerts wait for each other, as they do on a phone. */
const queue = createStore<readonly PendingAlert[]>([]);
let lastId = 0;

/**
 * `onRead` belongs to the OK button that stands in when no buttons are given, or an empty list;
 * beside other buttons it is not called.
 */
export const showAlert: ShowAlert = (title, message, buttons, onRead) => {
  queue.set((waiting) => [
    ...waiting,
    { id: ++lastId, title, message, buttons: buttons?.length ? buttons : [{ text: 'OK', onPress: onRead }] },
  ]);
};

export const isAlertOpen = () => queue.get().length > 0;

export function AlertHost() {
  const [alert] = useStore(queue);
  // The key gives each alert a fresh dialog. Without it React would keep the element that the last
  // answer closed, and the effect that opens it would not run again.
  return alert ? <AlertDialog key={alert.id} alert={alert} /> : null;
}

function AlertDialog({ alert }: { alert: PendingAlert }) {
  const dialog = useRef<HTMLDialogElement>(null);
  useLayoutEffect(() => {
    const element = dialog.current;
    // `showModal` makes the rest of the page inert, which the `open` attribute alone would not do.
    element?.showModal();
    // As on a phone, only a button answers.
    const release = backKey.subscribe(() => true);
    return () => {
      release();
      element?.close();
    };
  }, []);
  const colors = appearance.colorScheme() === 'dark' ? DARK : LIGHT;
  const answer = (button: AlertButton | undefined) => {
    // The focus goes back at once: a control that gets it while React changes the page would not notice.
    dialog.current?.close();
    // The entry leaves the queue before the handler runs, so `isAlertOpen` no longer counts it
    // there, and an alert that the handler shows lines up behind those already waiting.
    queue.set((waiting) => waiting.filter((entry) => entry !== alert));
    button?.onPress?.();
  };
  return (
    <dialog
      ref={dialog}
      role="alertdialog"
      aria-label={alert.title}
      style={{ ...DIALOG, color: colors.text, background: colors.surface }}
      onCancel={(event) => {
        // Escape would otherwise close the dialog by itself and leave its entry at the head of the
        // queue, holding up the rest.
        event.preventDefault();
        // Escape stands for the cancel button, or for the only button there is. With two buttons
        // and no cancel among them it does nothing, since the choice would be a guess.
        const cancel = alert.buttons.find((button) => button.style === 'cancel');
        if (cancel || alert.buttons.length === 1) answer(cancel ?? alert.buttons[0]);
      }}
    >
      <div style={{ fontSize: 18, fontWeight: 600, marginBottom: alert.message ? 8 : 0 }}>{alert.title}</div>
      {alert.message ? (
        <div style={{ fontSize: 15, lineHeight: 1.45, opacity: 0.8 }}>{alert.message}</div>
      ) : null}
      <div style={{ display: 'flex', flexWrap: 'wrap', justifyContent: 'flex-end', gap: 4, marginTop: 16 }}>
        {alert.buttons.map((button) => (
          <button
            key={button.text}
            type="button"
            style={{ ...BUTTON, color: button.style === 'destructive' ? colors.destructive : colors.action }}
            onClick={() => answer(button)}
          >
            {button.text}
          </button>
        ))}
      </div>
    </dialog>
  );
}

/**
 * The width includes the padding and leaves 24 px free on either side of a narrow window: 360 px
 * across gives 312, while from 388 px on it stays at 340.
 */
const DIALOG = {
  width: 'min(340px, calc(100vw - 48px))',
  boxSizing: 'border-box',
  margin: 'auto',
  border: 'none',
  borderRadius: 20,
  padding: '22px 22px 12px',
  boxShadow: '0 20px 60px rgba(0,0,0,0.35)',
  fontFamily: '"Corvath Sans", system-ui, sans-serif',
} as const;

const LIGHT = { text: '#1c1d21', surface: '#ffffff', action: '#1f5fd0', destructive: '#c23b33' };
const DARK = { text: '#f5f7fb', surface: '#20242e', action: '#7fb0ff', destructive: '#ff8d84' };

/**
 * The font is named again because browsers don't let buttons inherit it by default.
 */
const BUTTON = {
  minHeight: 44,
  minWidth: 64,
  padding: '0 14px',
  border: 'none',
  borderRadius: 12,
  background: 'transparent',
  font: '600 15px "Corvath Sans", system-ui, sans-serif',
  cursor: 'pointer',
} as const;
