import { utf8ByteLength } from '@/core/logRedaction';
import { buildContext, composeLogTail, MAX_CONTEXT_BYTES, normalizeErrorCode } from './diagnosticsReport';
import { evaluateThrottle, type DiagnosticsThrottleState } from './reportThrottle';

test.each([
  ['connectionTimeout', 'CONNECTION_TIMEOUT'],
  ['config-timeout!!', 'CONFIG_TIMEOUT'],
  ['', 'UNKNOWN'],
  ['…', 'UNKNOWN'],
  [undefined, 'UNKNOWN'],
  [`${'A'.repeat(63)}_BCDEFG`, 'A'.repeat(63)],
])('the code of %j is %s', (value, code) => {
  expect(normalizeErrorCode(value)).toBe(code);
});

describe('context', () => {
  test('a small one keeps its shape, within bounds', () => {
    const context = buildContext({
      text: 'x'.repeat(3000),
      list: Array(60).fill(1),
      deep: { left: 2, token: 'abc' },
    });
    expect(context).toEqual({
      text: 'x'.repeat(2000),
      list: Array(50).fill(1),
      deep: { left: 2, token: '[REDACTED]' },
    });
  });

  test.each(['x', 'я', '漢', '\u0001'])('a large one of %j stays within its limit', (letter) => {
    const texts = Object.fromEntries(
      Array.from({ length: 60 }, (_, index) => [`t${index}`, letter.repeat(700)]),
    );
    const context = buildContext({ first: 1, list: [1], ...texts });
    expect(context).toMatchObject({ truncated: true, first: 1, t0: letter.repeat(500) });
    expect(context).not.toHaveProperty('list');
    const bytes = utf8ByteLength(JSON.stringify(context));
    expect(bytes).toBeLessThanOrEqual(MAX_CONTEXT_BYTES);
    expect(bytes).toBeGreaterThan(MAX_CONTEXT_BYTES - 3100);
  });

  test('one that JSON can’t express says so', () => {
    expect(buildContext({ size: 1n })).toEqual({ truncated: true, reason: 'unserializable' });
  });
});

describe('throttle', () => {
  const noon = new Date(2026, 2, 1, 12).getTime();
  const state = (change: Partial<DiagnosticsThrottleState>): DiagnosticsThrottleState => ({
    day: '2026-3-1',
    count: 3,
    byCode: {},
    ...change,
  });

  test.each([
    ['nothing stored', null, { count: 1, byCode: { A: noon } }],
    ['too soon', state({ byCode: { A: noon - 599_999 } }), 'skipped_throttled'],
    [
      'in time',
      state({ byCode: { A: noon - 600_000, B: noon - 1 } }),
      { count: 4, byCode: { A: noon, B: noon - 1 } },
    ],
    ['a full day', state({ count: 20 }), 'skipped_daily_limit'],
    [
      'a new day',
      state({ day: '2026-2-28', count: 20, byCode: { A: noon - 1 } }),
      { day: '2026-3-1', count: 1 },
    ],
    ['the server’s block', state({ day: '2026-2-28', blockedUntil: noon + 1 }), 'skipped_server_backoff'],
    [
      'times noted while the clock ran ahead',
      state({ blockedUntil: noon + 900_001, byCode: { A: noon + 1 } }),
      { count: 4 },
    ],
    ['the block’s end', state({ blockedUntil: noon }), { count: 4 }],
  ])('%s', (_case, stored, expected) => {
    const decision = evaluateThrottle(stored, 'A', noon);
    if (typeof expected === 'string') expect(decision).toEqual({ accepted: false, reason: expected });
    else expect(decision).toMatchObject({ accepted: true, state: expected });
  });
});

test('the log tail names the logs that say something', async () => {
  const routine = 'proxy/dns: query\n\n';
  expect(await composeLogTail('one\ntwo\n', routine, '')).toBe('--- app.log ---\none\ntwo');
  expect(await composeLogTail('', `${routine}failed tcp:10.0.0.1:443`, 'lost\r\n')).toBe(
    '--- native.log ---\nfailed tcp:[DEST]\n--- xray-error.log ---\nlost\n--- app.log ---',
  );
});
