/*
 * Tests how domain lists are read, on small lists written to temporary folders, and that the
 * shipped hosts agree with the list they come from.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { MANDATORY_DIRECT_DOMAINS } from '../src/routing/domainLists';
import { readAlwaysDirectHosts, readCommunityList } from './domainLists';

function folderWith(files: Record<string, string>): string {
  const folder = mkdtempSync(join(tmpdir(), 'corvath-lists-'));
  mkdirSync(join(folder, 'data'));
  for (const [name, text] of Object.entries(files)) writeFileSync(join(folder, name), text);
  return folder;
}

test('a community list is read with its includes, and single labels are split off', () => {
  const checkout = folderWith({
    'data/sites': '# comment\nru\nshop.example # why\ninclude:media @-ads\ninclude:bank @local\nдом.рф\n',
    'data/media':
      'full:www.Tv.example @hd\ndomain:banner.example @ads\nkeyword:news\nregexp:^tv\\d\ninclude:sites\n',
    'data/bank': 'bank.example @local\nshop.example @local\nabroad.example\n',
    'data/other': 'guest.example &sites\nstranger.example\n',
    'data/broken': 'include:missing\n',
  });
  expect(readCommunityList(checkout, 'sites')).toEqual({
    suffixes: ['bank.example', 'guest.example', 'shop.example', 'www.tv.example', 'xn--d1aqf.xn--p1ai'],
    keywords: ['ru'],
  });
  expect(() => readCommunityList(checkout, 'broken')).toThrow('missing');
});

test('hosts under another host of the list are left out', () => {
  const folder = folderWith({
    hosts: '# banks\nb.example\nlogin.a.example\n\na.example\nmya.example\nb.example\n',
  });
  // login.a.example is covered by a.example, while mya.example stays: whole labels are compared,
  // not the ends of texts.
  expect(readAlwaysDirectHosts(join(folder, 'hosts'))).toEqual(['a.example', 'b.example', 'mya.example']);
});

test('the application ships the hosts of the list that is kept by hand', () => {
  // A change to the list kept by hand fails here until the shipped data is written anew.
  expect(MANDATORY_DIRECT_DOMAINS.suffixes).toEqual(readAlwaysDirectHosts());
});
