import { storage } from '@/core/storage';

/** What the user of this session typed last: the next field that asks for the same begins with it. */
function keptText() {
  let kept = { text: '', epoch: -1 };
  return {
    get: () => (kept.epoch === storage.getSessionEpoch() ? kept.text : ''),
    set(text: string): void {
      kept = { text, epoch: storage.getSessionEpoch() };
    },
  };
}

export const givenEmail = keptText();
/** What a routing rule is about, until it is added. */
export const unfinishedRule = keptText();
/** What a new device is to be called, until it is made. */
export const unfinishedDeviceName = keptText();
/** The code of a gift, until it is redeemed. */
export const unfinishedGiftCode = keptText();
