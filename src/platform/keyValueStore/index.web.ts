/*
 * Wraps the browser's store with `controlled`: callers get the wrapped `api`, while `world` gets
 * the controls that belong to it.
 */
import { controlled } from '../simulated/controls';
import { createIndexedStore } from '../web/indexedStore';
import { world } from '../simulated/world';
import type { KeyValueStore } from './types';

const { api, controls } = controlled<KeyValueStore>(createIndexedStore('plain'));
world.controls.keyValue = controls;

export const keyValueStore: KeyValueStore = api;
