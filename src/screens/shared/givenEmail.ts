import { storage } from '@/core/storage';

let given = { address: '', epoch: -1 };

/** The address that the user of this session typed last: the next field that asks for one begins with it. */
export const givenEmail = {
  get: () => (given.epoch === storage.getSessionEpoch() ? given.address : ''),
  set(address: string): void {
    given = { address, epoch: storage.getSessionEpoch() };
  },
};
