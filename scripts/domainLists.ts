import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { domainToASCII } from 'node:url';

const DATA = resolve(__dirname, '../src/routing/data');

/**
 * Renews the domain lists that ship with the application:
 *
 *   npx tsx scripts/domainLists.ts              hosts that always go direct, from alwaysDirectHosts.txt
 *   npx tsx scripts/domainLists.ts <checkout>   also the Russian sites, from v2fly's domain-list-community
 */
function main(checkout?: string): void {
  writeRecord('mandatoryDirect', 'scripts/alwaysDirectHosts.txt, reduced to a minimal suffix cover', {
    suffixes: readAlwaysDirectHosts(),
  });
  if (!checkout) return;
  const source = 'v2fly/domain-list-community, list category-ru with its includes resolved';
  writeRecord('categoryRu', source, readCommunityList(checkout, 'category-ru'));
}

interface Hosts {
  suffixes: string[];
  /** Suffixes of a single label, such as "ru". */
  keywords?: string[];
}

function writeRecord(name: string, source: string, { suffixes, keywords }: Hosts): void {
  const record = {
    source,
    generatedAt: new Date().toISOString(),
    suffixCount: suffixes.length,
    keywordCount: keywords?.length,
    suffixes,
    keywords,
  };
  writeFileSync(join(DATA, `${name}.json`), `${JSON.stringify(record, null, 2)}\n`);
  console.log(`${name}: ${suffixes.length} suffixes, ${keywords?.length ?? 0} single labels`);
}

export function readAlwaysDirectHosts(file = join(__dirname, 'alwaysDirectHosts.txt')): string[] {
  const hosts = linesOf(file).map(domainToASCII);
  const all = new Set(hosts);
  const isCovered = (host: string) => parentsOf(host).some((parent) => all.has(parent));
  return [...all].filter((host) => !isCovered(host)).sort();
}

interface Rule {
  kind: string;
  value: string;
  attributes: string[];
}

/** The hosts of a list. Its keywords and expressions are left out: no suffix can stand for them. */
export function readCommunityList(checkout: string, name: string): Required<Hosts> {
  const hosts = new Set<string>();
  for (const { kind, value } of resolveIncludes(readLists(join(checkout, 'data')), name, [])) {
    if (kind === 'domain' || kind === 'full') hosts.add(domainToASCII(value));
  }
  const sorted = [...hosts].filter(Boolean).sort();
  return {
    suffixes: sorted.filter((host) => host.includes('.')),
    keywords: sorted.filter((host) => !host.includes('.')),
  };
}

/** A line is "kind:value @attribute &other-list"; without a kind it is a domain. */
function readLists(folder: string): Map<string, Rule[]> {
  const lists = new Map<string, Rule[]>(readdirSync(folder).map((name) => [name, []]));
  for (const [name, rules] of lists) {
    for (const line of linesOf(join(folder, name))) {
      const [text = '', ...marks] = line.split(/\s+/);
      const [, kind = 'domain', value = ''] = text.match(/^(?:(\w+):)?(.*)$/) ?? [];
      const marked = (sign: string) =>
        marks.filter((mark) => mark.startsWith(sign)).map((mark) => mark.slice(1));
      const rule = { kind, value, attributes: marked('@') };
      rules.push(rule);
      for (const other of marked('&')) lists.get(other)?.push(rule);
    }
  }
  return lists;
}

/** An include may ask for rules with an attribute, "@ads", or without it, "@-ads". */
function resolveIncludes(lists: Map<string, Rule[]>, name: string, open: string[]): Rule[] {
  const rules = lists.get(name);
  if (!rules) throw new Error(`The community data has no list "${name}"`);
  if (open.includes(name)) return [];
  return rules.flatMap((rule) => {
    if (rule.kind !== 'include') return rule;
    return resolveIncludes(lists, rule.value, [...open, name]).filter(({ attributes }) =>
      rule.attributes.every((wanted) =>
        wanted.startsWith('-') ? !attributes.includes(wanted.slice(1)) : attributes.includes(wanted),
      ),
    );
  });
}

function parentsOf(host: string): string[] {
  const labels = host.split('.');
  return labels.slice(1).map((_, index) => labels.slice(index + 1).join('.'));
}

function linesOf(file: string): string[] {
  return readFileSync(file, 'utf8')
    .split('\n')
    .map((line) => line.replace(/#.*/, '').trim())
    .filter(Boolean);
}

if (require.main === module) main(process.argv[2]);
