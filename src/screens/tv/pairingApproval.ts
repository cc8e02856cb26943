import type { apiService } from '@/api/apiService';
import type { storage } from '@/core/storage';
import type { TextKey } from '@/i18n/textKey';
import { createStore, type Store } from '@/tools/store';
import { tvPairingErrorKey } from './pairingLink';

interface Approval {
  /** Known once the service has told about the TV; only then can it be approved. */
  deviceName: string | null;
  errorKey: TextKey | null;
  isApproved: boolean;
  isApproving: boolean;
}

interface ApprovalServices {
  api: Pick<typeof apiService, 'previewTvPairing' | 'approveTvPairing'>;
  storage: Pick<typeof storage, 'sameSession'>;
}

export interface PairingApproval extends Store<Approval> {
  /** Asks the service about the TV, or about none; the result drops whatever is still on its way. */
  begin(challenge: string | null): () => void;
  approve(): Promise<void>;
}

const NOTHING: Approval = { deviceName: null, errorKey: null, isApproved: false, isApproving: false };

/** Errors after which the link can't be approved any more. */
const OVER = ['tv.pairingExpired', 'tv.pairingAlreadyApproved'];

const MOST_NAME_LENGTH = 40;

/** The device that asks chooses its name: it must not close the quotation marks and speak for the application. */
function asName(given: string): string {
  const plain = given.replace(/[^\p{L}\p{M}\p{N}()&+'’#_.-]+/gu, ' ').trim();
  return [...plain].slice(0, MOST_NAME_LENGTH).join('').trim() || 'Android TV';
}

/** The owner's side of a TV's sign-in. */
export function createPairingApproval({ api, storage }: ApprovalServices): PairingApproval {
  const store = createStore(NOTHING);
  let current: { challenge: string; isCurrent: () => boolean; signal: AbortSignal } | null = null;
  /** The last approval that the service took, or may have taken where its answer got lost. */
  let given: { challenge: string; isSameSession: () => boolean } | null = null;

  const { patch } = store;

  function refuse(challenge: string, code: string | undefined): void {
    const errorKey = tvPairingErrorKey(code);
    const isOurs = given?.challenge === challenge && given.isSameSession();
    if (errorKey === 'tv.pairingAlreadyApproved' && isOurs) return patch({ isApproved: true });
    patch({ errorKey, ...(OVER.includes(errorKey) && { deviceName: null }) });
  }

  return {
    ...store,

    begin(challenge) {
      store.set(NOTHING);
      if (!challenge) return () => undefined;
      const cancellation = new AbortController();
      const { signal } = cancellation;
      const isSameSession = storage.sameSession();
      const isCurrent = () => !signal.aborted && isSameSession();
      current = { challenge, isCurrent, signal };
      void api.previewTvPairing(challenge, signal).then((answer) => {
        if (!isCurrent()) return;
        const deviceName = answer.success && answer.data?.device_name;
        if (deviceName) patch({ deviceName: asName(String(deviceName)) });
        else refuse(challenge, answer.errorCode);
      });
      return () => {
        cancellation.abort();
        current = null;
        store.set(NOTHING);
      };
    },

    async approve() {
      const { deviceName, isApproving } = store.get();
      if (!current?.isCurrent() || !deviceName || isApproving) return;
      const { challenge, isCurrent, signal } = current;
      const isSameSession = storage.sameSession();
      patch({ isApproving: true, errorKey: null });
      const answer = await api.approveTvPairing(challenge, signal);
      const status = 'httpStatus' in answer ? answer.httpStatus : undefined;
      // Noted also when nobody looks any more: the same link may be opened again.
      if (!(status && status < 500)) given = { challenge, isSameSession };
      if (!isCurrent()) return;
      patch({ isApproving: false });
      if (answer.success) patch({ isApproved: true });
      else refuse(challenge, answer.errorCode);
    },
  };
}
