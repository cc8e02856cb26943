/*
 * In the browser the widget module comes from the simulated background, under the same export
 * name.
 */
import { simulatedBackground } from '../simulated/background';
import type { WidgetBridgeModule } from './types';

export type { WidgetBridgeModule, WidgetLocation, WidgetSnapshot } from './types';

export const WidgetBridgeNativeModule: WidgetBridgeModule | undefined = simulatedBackground.widgetModule;
