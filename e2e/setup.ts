/**
 * A browser under load now and then loses a step that has nothing to do with the application. A journey that fails
 * is walked once more; the first failure is printed all the same, since it may be a real one.
 */
jest.retryTimes(1, { logErrorsBeforeRetry: true });
