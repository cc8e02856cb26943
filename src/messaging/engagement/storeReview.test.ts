/*
 * Follows `requestStoreReview` from the permission through the store's availability to the
 * reported outcomes, with the API and `expo-store-review` replaced. The setup before each test
 * lets a request through, and a test then changes one answer. `outcomes` collects the reports in
 * order.
 */
import { apiService } from '@/api/apiService';
import { storage } from '@/core/storage';
import { normalizePermission, requestStoreReview } from './storeReview';

/**
 * Jest lifts `jest.mock` above the imports and lets its factory use an outer variable only when
 * the name begins with `mock`.
 */
const mockStore = { isAvailableAsync: jest.fn(), requestReview: jest.fn() };
jest.mock('expo-store-review', () => mockStore);

const outcomes: string[] = [];
beforeEach(() => {
  outcomes.length = 0;
  allow(true);
  mockStore.isAvailableAsync.mockResolvedValue(true);
  mockStore.requestReview.mockReset().mockResolvedValue(undefined);
  jest.spyOn(apiService, 'postReviewOutcome').mockImplementation(async (outcome) => {
    outcomes.push(outcome);
    // The report is noted and then fails, so the tests also show that a lost report doesn't change
    // the result.
    return { success: false, error: 'Network Error' };
  });
});
afterEach(() => jest.restoreAllMocks());

function allow(isAllowed: unknown): void {
  jest
    .spyOn(apiService, 'getReviewPermission')
    .mockResolvedValue({ success: true, data: { allow: isAllowed as boolean } });
}

test('the service is told how the window ended', async () => {
  expect(await requestStoreReview()).toBe(true);
  // Android's store doesn't say whether the user rated.
  expect(outcomes).toEqual(['shown', 'dismissed']);
  mockStore.requestReview.mockResolvedValueOnce(true);
  await requestStoreReview();
  expect(outcomes.slice(2)).toEqual(['shown', 'rated']);
  // A window that fails counts as dismissed, yet the result stays true, since the store was asked.
  mockStore.requestReview.mockRejectedValueOnce(new Error('no window'));
  expect(await requestStoreReview()).toBe(true);
  expect(outcomes.slice(4)).toEqual(['shown', 'dismissed']);
});

test.each([
  ['the service refuses', () => allow('true')],
  ['there is no store', () => mockStore.isAvailableAsync.mockResolvedValue(false)],
  ['the store is broken', () => mockStore.isAvailableAsync.mockRejectedValue(new Error())],
  ['another account signs in', () => mockStore.isAvailableAsync.mockImplementation(anotherSignsIn)],
])('nothing is shown or reported when %s', async (_name, prepare) => {
  prepare();
  expect(await requestStoreReview()).toBe(false);
  expect(outcomes).toEqual([]);
  expect(mockStore.requestReview).not.toHaveBeenCalled();
});

async function anotherSignsIn(): Promise<boolean> {
  // The session ends after `requestStoreReview` has remembered it and before it compares, so two
  // favourable answers still lead to nothing.
  storage.invalidateSession();
  return true;
}

test('the moment is looked at again when the service has answered', async () => {
  expect(await requestStoreReview(() => false)).toBe(false);
  expect(outcomes).toEqual([]);
});

test('an answer without data is a refusal', () => {
  expect(normalizePermission(null)).toEqual({ allow: false, reason: 'unavailable', cooldownUntil: null });
});
