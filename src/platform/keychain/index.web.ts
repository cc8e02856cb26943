/*
 * Puts the stored keychain over the indexed store 'secrets', exports its api, and leaves the
 * controls of the same keychain on `world`.
 */
import { controlled } from '../simulated/controls';
import { createStoredKeychain } from '../simulated/keychain';
import { world } from '../simulated/world';
import { createIndexedStore } from '../web/indexedStore';
import type { Keychain } from './types';

const { api, controls } = controlled<Keychain>(createStoredKeychain(createIndexedStore('secrets')));
world.controls.keychain = controls;

export const keychain: Keychain = api;
