/*
 * Checks which name a plan and its term get, depending on language, device count and the backend's
 * title.
 */
import type { Translate } from '@/i18n/useTranslation';
import { localizedPlanTitle, planOrderLabel } from './planLabels';

/**
 * Answers with the key itself, plus any values as JSON, so the expected strings show which text
 * was picked.
 */
const t = ((key: string, values?: object) => key + (values ? JSON.stringify(values) : '')) as Translate;

// Three devices have no name of their own, so the title stands even in German.
test.each([
  ['ru', 5, 'Семья', 'Семья'],
  ['en-US', 5, 'Семья', 'plans.fallback.family'],
  [undefined, 5, 'Семья', 'plans.fallback.family'],
  ['de', 3, 'Трое', 'Трое'],
  ['ru-RU', 2, ' ', 'plans.fallback.duo'],
  ['en', 3, undefined, undefined],
])('in %s, %s devices titled "%s" are "%s"', (language, devices, title, expected) => {
  expect(localizedPlanTitle(t, language, { devices, title })).toBe(expected);
});

test.each([
  [{ period: '12m', devices: 1 }, 'plans.fallback.solo · plans.periodYear'],
  [{ period: '1m', devices: 3 }, 'checkout.orderDevices{"period":"plans.periodMonth","n":3}'],
  [{ period: '3m' }, 'plans.period3m'],
  [{ period: 'week', devices: 1 }, undefined],
])('the order %j reads "%s"', (order, expected) => {
  expect(planOrderLabel(t, 'en', order)).toBe(expected);
});
