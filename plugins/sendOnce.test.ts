/*
 * Applies the change to the application class from Expo's own template, and expects the
 * interceptor directly after super.onCreate() and the one-shot body somewhere behind it.
 */
import { execFileSync } from 'node:child_process';
import { adaptApplication } from './sendOnce';

test('the application that Expo generates sends no request twice by itself', () => {
  const template = require.resolve('expo/template.tgz');
  const generated = execFileSync('tar', ['-xzOf', template, '--wildcards', '*/MainApplication.kt'], {
    encoding: 'utf8',
  });
  expect(adaptApplication(generated)).toMatch(
    /super\.onCreate\(\)\s+com\.facebook\S+setCustomClientBuilder[^]+isOneShot\(\): Boolean = true/,
  );
  expect(() => adaptApplication('class MainApplication')).toThrow('super.onCreate()');
});
