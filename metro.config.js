const { getDefaultConfig } = require('expo/metro-config');

const config = getDefaultConfig(__dirname);
// The fonts of the browser version.
config.resolver.assetExts.push('woff2');
// A module runs when something of it is first used: the start doesn't pay for what it doesn't show.
const { getTransformOptions } = config.transformer;
config.transformer.getTransformOptions = async (...args) => {
  const options = await getTransformOptions(...args);
  return { ...options, transform: { ...options.transform, inlineRequires: true } };
};
// It would only add to what a phone reads at each start.
const WITHOUT_SOURCE_MAPS = require.resolve('./src/platform/crashReporter/noSourceMaps.js');
config.resolver.resolveRequest = (context, name, platform) =>
  name === 'stacktrace-gps'
    ? { type: 'sourceFile', filePath: WITHOUT_SOURCE_MAPS }
    : context.resolveRequest(context, name, platform);
// The build settings are written into the modules: one that was kept from a build with others would bring those along.
config.cacheVersion = JSON.stringify(
  Object.entries(process.env)
    .filter(([name]) => name.startsWith('EXPO_PUBLIC_'))
    .sort(),
);

module.exports = config;
