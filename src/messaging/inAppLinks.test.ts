import { resolveInAppLink } from './inAppLinks';

test.each<[link: string, target: string]>([
  ['@corvath_news', 'external https://t.me/corvath_news'],
  ['T.me/+invite', 'external https://t.me/+invite'],
  [' HTTPS://Corvath.example/News?a=1#b ', 'external https://corvath.example/News?a=1#b'],
  ['zavoruzazu://SERVERS/?from=card#top', 'screen zavoruzazu://locations?from=card#top'],
  ['zavoruzazu://plans?context=in_app', 'screen zavoruzazu://plans?context=in_app'],
  ['tg://resolve?domain=corvath_bot&start=gift', 'external https://t.me/corvath_bot?start=gift'],
  ['tg://join?invite=a-B_1', 'external https://t.me/+a-B_1'],
])('%s leads to %s', (link, target) => {
  const { kind, url } = resolveInAppLink(link)!;
  expect(`${kind} ${url}`).toBe(target);
});

test.each([
  '',
  'corvath_news',
  '@corvath news',
  'https://corvath.example/a b',
  'https://corvath.example\\@evil.example',
  'https://user:secret@corvath.example/',
  'https://',
  'zavoruzazu://connect',
  'zavoruzazu://auth?token=1',
  'zavoruzazu://tv-pair?id=1',
  'zavoruzazu://home/further',
  'zavoruzazu://home:80',
  'tg://join?invite=a%20b',
  'tg://resolve?domain=',
  'javascript:alert(1)',
  'mailto:someone@corvath.example',
  'intent://scan/#Intent;end',
])('%j is refused', (link) => {
  expect(resolveInAppLink(link)).toBeNull();
});

test('a bare word is a name where the action is about Telegram', () => {
  expect(resolveInAppLink('Plans', true)?.url).toBe('https://t.me/Plans');
  expect(resolveInAppLink('two words', true)).toBeNull();
});
