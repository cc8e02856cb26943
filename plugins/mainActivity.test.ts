/*
 * Runs the adaptation on the activity template inside the installed Expo package, so that an Expo
 * update which changes the replaced lines fails here and not in a build.
 */
import { execFileSync } from 'node:child_process';
import { ROOT_COMPONENT_NAME } from '@/core/constants';
import { adaptActivity } from './mainActivity';

test('the activity that Expo generates asks for the component that the application registers', () => {
  const template = require.resolve('expo/template.tgz');
  const generated = execFileSync('tar', ['-xzOf', template, '--wildcards', '*/MainActivity.kt'], {
    encoding: 'utf8',
  });
  const activity = adaptActivity(generated);
  expect(activity).toContain(`getMainComponentName(): String = "${ROOT_COMPONENT_NAME}"`);
  expect(activity).toContain('FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY');
  expect(activity).toContain('isAppearanceLightNavigationBars');
  expect(activity).toContain('startsWith("zavoruzazu://disconnect")');
  // Source without the expected lines must raise an error, not come back unchanged.
  expect(() => adaptActivity('class MainActivity')).toThrow('getMainComponentName');
});
