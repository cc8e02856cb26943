/*
 * Measures how long it takes to turn an encoded subscription of 5,000 servers into locations. The
 * body is built once, and one untimed read checks the count. The floor does the unavoidable part
 * by hand, decoding, splitting, hashing and reading labels, so the ratio shows what the parser
 * adds.
 */
import {
  decodeSubscriptionPayload,
  parseLocationsFromSubscription,
  stableLocationIdFromSubscriptionUri,
} from '../src/servers/subscriptionLink';
import { ratioToFloor } from './timing';

const LINES = 5000;
const PLACES = [
  '🇩🇪 Германия - Франкфурт',
  '🇳🇱 Нидерланды, Амстердам',
  'Sweden | Stockholm',
  '🇫🇮 Helsinki LTE',
  'Brazil',
  '🇰🇿 Казахстан',
  'Frankfurt, DE',
  '🇺🇸 New York — USA',
];
const QUERY =
  'encryption=none&flow=xtls-rprx-vision&security=reality&sni=cdn.example.net&fp=chrome' +
  '&pbk=8Yw1kQmWc0bXnV2Zr5tGh7Jd9Lf3Ps4Ua6Ei1Ox2Rq0&sid=6ba85179e30d4fc2&spx=%2F';

/** As the backend sends it: base64 with percent-encoded labels, one server in twenty of a kind that can't run. */
function sampleSubscription(): string {
  const lines = Array.from({ length: LINES }, (_, index) => {
    // Encoding turns spaces, commas and emoji into plain ASCII, and the index makes each label
    // unique.
    const label = encodeURIComponent(`${PLACES[index % PLACES.length]} ${index}`);
    // Padding keeps the last group at twelve digits: index 7 ends in `000000000007`.
    const user = `0b9d6a1e-5c1f-4e0a-9a57-${String(index).padStart(12, '0')}`;
    // Indexes 19, 39 and so on, 250 lines in all.
    if (index % 20 === 19) return `tuic://${user}@s${index}.example.net:443?sni=cdn.example.net#${label}`;
    const type = index % 3 === 0 ? 'grpc' : 'tcp';
    return `vless://${user}@s${index}.example.net:443?type=${type}&${QUERY}#${label}`;
  });
  return Buffer.from(lines.join('\n')).toString('base64');
}

/** What can't be left out: the decoding, the lines, their labels and a hash of each. */
function plainPass(body: string): unknown {
  return decodeSubscriptionPayload(body)
    .split('\n')
    .map((line) => ({
      id: stableLocationIdFromSubscriptionUri(line),
      label: decodeURIComponent(line.slice(line.lastIndexOf('#') + 1)),
    }));
}

export async function run(): Promise<{ name: string; ratio: number; limit: number }[]> {
  const body = sampleSubscription();
  const read = () => parseLocationsFromSubscription(decodeSubscriptionPayload(body)).locations;
  // Expects the `tuic` lines among the locations too. A parser that dropped or merged lines would
  // do less work and seem faster, so it fails here instead.
  if (read().length !== LINES) throw new Error('Servers are missing');
  const ratio = await ratioToFloor({ rounds: 150, floor: () => plainPass(body), work: read });
  return [{ name: `reading a subscription of ${LINES} servers / a plain pass`, ratio, limit: 2.3 }];
}
