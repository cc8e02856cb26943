/**
 * In place of the part of the crash service's library that looks up source maps. On a phone there are none, and it
 * would never ask the network for them: every frame stays as it is.
 */
module.exports = class {
  async pinpoint() {
    throw new Error('No source maps on a phone');
  }
};
