import { place } from '@/core/testing';
import { isSameCountry, selectInitialLocation } from './pickLocation';

test('an unrecognised country is the same as no other', () => {
  expect(isSameCountry({ countryCode: ' de' }, { countryCode: 'DE' })).toBe(true);
  expect(isSameCountry({ countryCode: 'XX' }, { countryCode: 'XX' })).toBe(false);
  expect(isSameCountry({}, {})).toBe(false);
  expect(isSameCountry(null, { countryCode: 'DE' })).toBe(false);
});

describe('the location to start with', () => {
  const list = [
    place('fast-lte', 'SE', { isLte: true, ping: 20 }),
    place('unmeasured', 'SE'),
    place('sweden', 'SE', { ping: 80 }),
    place('off', 'DE', { isAvailable: false, ping: 1 }),
    place('finland', 'FI', { ping: 80 }),
  ];

  // "sweden" and "finland" tie at 80, so the earlier one wins; the unavailable server is passed
  // over despite its ping of 1.
  test.each([
    [' SWEDEN ', null, 'sweden'],
    ['off', null, 'sweden'],
    [null, 'FAST-lte', 'fast-lte'],
    [null, 'se', 'sweden'],
    [null, 'fi', 'finland'],
    [null, 'de', 'sweden'],
    [null, null, 'sweden'],
  ])('saved %j, preferred %j: %s', (saved, preferred, id) => {
    expect(selectInitialLocation(list, saved ? place(saved, 'XX') : null, preferred)?.id).toBe(id);
  });

  test('stays in the country of a saved one that is gone', () => {
    const choose = (more: object) => selectInitialLocation(list, place('gone', 'XX', more), 'se')?.id;
    expect(choose({ countryCode: 'FI' })).toBe('finland');
    // A successor of the same kind is tried first, so a cellular server may win here.
    expect(choose({ countryCode: 'SE', isLte: true })).toBe('fast-lte');
    expect(choose({ countryCode: 'DE' })).toBe('sweden');
  });

  test('takes what there is', () => {
    expect(selectInitialLocation([list[3]!])).toBeNull();
    expect(selectInitialLocation([place('a', 'XX', { isLte: true, ping: 9 }), list[0]!])?.id).toBe('a');
    // Regular servers go before a measured cellular one, and among unmeasured ones the first
    // stays.
    expect(selectInitialLocation([list[0]!, place('a', 'XX'), place('b', 'XX')])?.id).toBe('a');
  });
});
