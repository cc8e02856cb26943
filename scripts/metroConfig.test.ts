// Loads the Metro configuration afresh for each address, over a stub of Expo's defaults, and
// compares the cache versions.
jest.mock('expo/metro-config', () => ({
  getDefaultConfig: () => ({ resolver: { assetExts: [] }, transformer: {} }),
}));

function cacheVersion(address: string): string {
  process.env.EXPO_PUBLIC_API_BASE_URL = address;
  let version = '';
  jest.isolateModules(() => {
    version = require('../metro.config').cacheVersion;
  });
  return version;
}

test('a build with other settings takes no module from an earlier one', () => {
  const first = cacheVersion('https://one.example');
  expect(cacheVersion('https://two.example')).not.toBe(first);
  // Going back to the first address shows that the version doesn't change from load to load.
  expect(cacheVersion('https://one.example')).toBe(first);
});
