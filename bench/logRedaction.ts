/*
 * Measures two log scrubbers against a plain pass over the same text. `scrubLogText` gets 20,000
 * ordinary lines, `scrubNativeLogText` a few very long texts built to provoke backtracking. Both
 * inputs are made before timing starts, and each pair yields a ratio with its own limit.
 */
import { scrubLogText, scrubNativeLogText } from '../src/core/logRedaction';
import { ratioToFloor } from './timing';

const ORDINARY = [
  'state idle -> loading_config, location loc_5f3a91 (DE, Frankfurt)',
  'config ready in 412 ms, source uri-map, attempt 1',
  'native status: connected, received 1835000 B, sent 213000 B',
  'catalogue refreshed: 42 locations, 3 without a supported protocol',
  'GET /me/ answered 200 in 231 ms',
  'network switched wifi -> cellular, generation 4g',
  'device slot check: 2 of 5 used',
];
const SECRET = [
  'uri vless://0b9d6a1e-5c1f-4e0a-9a57-3f2f8f0f1c11@198.51.100.7:443?pbk=abc&sid=12#DE',
  'https://api.example/api/mobile/v1/me/?token=abc failed for jo@example.org',
];

/** What a busy hour writes: one line in ten holds something to hide. */
function sampleLines(): string[] {
  return Array.from({ length: 20_000 }, (_, index) => {
    const lines = index % 10 === 0 ? SECRET : ORDINARY;
    return `${index} ${lines[Math.floor(index / 10) % lines.length]}`;
  });
}

/** Texts that make a careless pattern look at each character again and again. */
function hostileTexts(): string[] {
  const parts = ['a.', 'eyJ-', 'otp ', ' ', 'a-', 'token', '[', 'http', '->', '[>>', 'tcp:['];
  // Eleven parts in two frames make 22 texts; `a.` alone grows to 100,000 characters. The openings
  // `@ ://` and `otp[` start something that the repeated part then never completes in the usual
  // way.
  return parts.flatMap((part) => [`@ ://${part.repeat(50_000)}`, `otp[${part.repeat(50_000)}@`]);
}

/** One look at every character. */
function plainPass(text: string): number {
  let sum = 0;
  for (let index = 0; index < text.length; index++) sum = (sum + text.charCodeAt(index)) | 0;
  return sum;
}

export async function run(): Promise<{ name: string; ratio: number; limit: number }[]> {
  const lines = sampleLines();
  const ratio = await ratioToFloor({
    rounds: 15,
    floor: () => lines.map(plainPass),
    work: () => lines.map(scrubLogText),
  });
  const hostile = hostileTexts();
  const hostileRatio = await ratioToFloor({
    rounds: 3,
    floor: () => hostile.map(plainPass),
    work: () => hostile.map(scrubNativeLogText),
  });
  // Time that grew with the square of the length would far exceed the second limit on texts this
  // long.
  return [
    { name: 'log redaction / one pass over the text', ratio, limit: 40 },
    { name: 'redaction of endless words / one pass over the text', ratio: hostileRatio, limit: 150 },
  ];
}
