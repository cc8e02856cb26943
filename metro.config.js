const { getDefaultConfig } = require('expo/metro-config');

const config = getDefaultConfig(__dirname);
// The fonts of the browser version.
config.resolver.assetExts.push('woff2');

module.exports = config;
