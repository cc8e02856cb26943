import { newTelegramToken } from '../backend/endpoints/signIn';
import type { BackendState } from '../backend/state';

/** Something that takes many steps, and that nobody would get done by pressing at random. */
export interface Aim {
  name: string;
  /** Where it begins. */
  link: string;
  /** Names of what is pressed, in order; whatever has been reached goes before what lies behind. */
  way: readonly string[];
}

const PAYMENT = ['^Pay \\d', '^Check and continue', '^Return to payment', '^(Pay|Decline)$'];

/** The first part of the way for a guest, who has to save the account before. */
const SAVING = ['^Save account$', '^Get code$'];

export const PEOPLE = ['700100', '700101', '700102'];

type Pick = <T>(from: readonly T[]) => T;

/** What somebody sets out to do next. */
export function newAim(state: BackendState, pick: Pick): Aim {
  const aim = pick(AIMS)(state, pick);
  return { ...aim, way: ['^(OK|Done|Close|Not now)$', ...aim.way] };
}

const AIMS: readonly ((state: BackendState, pick: Pick) => Aim)[] = [
  () => ({ name: 'buys a plan', link: 'plans', way: ['^Continue$', ...PAYMENT] }),
  (_state, pick) => ({
    name: 'buys another plan',
    link: 'plans',
    way: [`^${pick(['Solo', 'Duo', 'Max', '3 months', '1 year'])}`, '^Continue$', ...PAYMENT],
  }),
  () => ({
    name: 'buys a device slot',
    link: 'devices',
    way: ['^Buy a slot', '^Save email', '^Continue to payment', ...PAYMENT],
  }),
  () => ({
    name: 'buys a gift',
    link: 'profile',
    way: ['^Corvath gifts', ...SAVING, '^Continue · ', ...PAYMENT],
  }),
  ({ commerce }, pick) => {
    const codes = [...commerce.gifts.values()]
      .filter(({ status }) => status === 'ready')
      .map(({ code }) => code);
    return {
      name: 'redeems a gift',
      link: `gift?token=${pick([...codes, 'CRVT-2222-3333-4444-5555'])}`,
      way: ['^Check gift', ...SAVING, '^(Save account and redeem|Redeem gift)', '^Go to protection'],
    };
  },
  (state, pick) => {
    const person = pick(PEOPLE);
    return {
      name: `signs in as ${person}`,
      link: `auth?token=${newTelegramToken(state, person)}`,
      way: ['^Sign in$'],
    };
  },
  () => ({ name: 'signs out', link: 'settings', way: ['^Log out$'] }),
  () => ({ name: 'connects', link: 'home', way: ['^Off$'] }),
  () => ({ name: 'writes to support', link: 'support', way: ['^Write in chat', '^Send$'] }),
];
