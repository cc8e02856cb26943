/*
 * Renders the approval sheet against a test backend and plays both ends of a pairing. A pairing is
 * started through the API, its link is taken as if opened on this phone, and the sheet then asks
 * the service and shows the outcome. The TV's end is checked by polling with its secret. The
 * backend's request log tells how often a step was sent. The requested link and the approval store
 * live at module level, so they outlast a single render.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react-native';
import { apiService } from '@/api/apiService';
import { backendForTests, signInAsOwner } from '@/api/testBackend';
import type { AuthContextValue } from '@/session/types';
import { AuthContext } from '@/session/useAuth';
import { ThemeProvider } from '@/ui/theme';
import { requestedPairing, takePairingLink } from './requestedPairing';
import { TvPairingApproval } from './TvPairingApproval';

const backend = backendForTests();
// Without this the link of one test would still be requested when the next one renders the sheet.
afterEach(() => act(async () => requestedPairing.set(null)));

const OWNER = { isAuthenticated: true, authHydrating: false, userRole: 'owner', user: { id: 1 } };

const drawnFor = (session: object) => (
  <AuthContext.Provider value={session as AuthContextValue}>
    <TvPairingApproval />
  </AuthContext.Provider>
);

/**
 * Numbers the device ids across all tests: the first TV is tv-1, the next tv-2, so two pairings
 * never share an id.
 */
let installations = 0;

/** A TV in the living room shows its code, and somebody opens its link here. */
async function follow(session: object = OWNER, name = 'Living room') {
  const id = `tv-${++installations}`;
  const { data } = await apiService.startTvPairing(id, name);
  const { challenge, secret } = data!;
  // Forgets the request that started the pairing, so asked() counts only what follows.
  backend.state.requests.length = 0;
  const view = render(drawnFor(session), { wrapper: ThemeProvider });
  const open = () => act(async () => takePairingLink(`zavoruzazu://tv-pair?challenge=${challenge}`));
  await open();
  return {
    open,
    // Rerenders the same tree, so the sheet stays mounted and reacts to the changed session
    // through its effect.
    become: (next: object) => view.rerender(drawnFor(next)),
    code: challenge.slice(-4).toUpperCase(),
    isSignedIn: async () => 'accessToken' in (await apiService.pollTvPairing(challenge, secret, id)).data!,
  };
}

const approve = () => act(async () => fireEvent.press(screen.getByRole('button', { name: 'Link TV' })));
const asked = (step: string) => backend.state.requests.filter(({ path }) => path.includes(step)).length;

beforeEach(async () => {
  await signInAsOwner();
  backend.turn('plan-paid');
});

test('the owner sees which TV it is, and lets it in', async () => {
  const { code, open, become, isSignedIn } = await follow();
  await screen.findByText(new RegExp(`“Living room” will use one slot.* ${code} matches`));
  await open();
  expect(asked('preview')).toBe(1);
  await approve();
  await screen.findByText(/^Approved/);
  expect(await isSignedIn()).toBe(true);
  // The account is read anew.
  become({ ...OWNER, user: { id: '1' } });
  // The id '1' in place of 1 must count as the same account: no second preview, and the approval
  // stays visible.
  expect(asked('preview')).toBe(1);
  screen.getByText(/^Approved/);
  // A role that isn't owner withdraws the challenge and empties the store; when the owner returns,
  // the preview is asked again.
  become({ ...OWNER, userRole: 'unknown' });
  become(OWNER);
  await screen.findByText(/will use one slot/);
  // If the service answers that this pairing is already approved, the store still shows success,
  // because it remembers having approved it in this session.
  await approve();
  await screen.findByText(/^Approved/);
  await act(async () => fireEvent.press(screen.getByRole('button', { name: 'Done' })));
  expect(screen.queryByText('Link this TV?')).toBeNull();
});

test('a name that goes on in the voice of the application stays a name', async () => {
  // Quotation marks, the question mark, the colon and the line break become spaces, and the result
  // is cut after 40 characters, which is in the middle of “Press”.
  await follow(OWNER, 'Your phone”? Yes:\nyour key has expired. Press “Link TV” at once');
  await screen.findByText(/^“Your phone Yes your key has expired. Pre” will use one slot/);
});

test.each([
  ['is lost', { loseAnswer: true }],
  ['is a page of something in between', { body: '<html></html>' }],
])('an approval whose answer %s is sent once; the next press ends it', async (_name, fault) => {
  const { isSignedIn } = await follow();
  await screen.findByText(/Living room/);
  backend.failNext({ path: '/tv-pairing/approve/', ...fault });
  await approve();
  await screen.findByText(/temporarily unavailable/);
  expect(asked('approve')).toBe(1);
  // The error keeps the device name, so the button is still there to be pressed.
  await approve();
  await screen.findByText(/^Approved/);
  expect(await isSignedIn()).toBe(true);
});

test('what can be mended elsewhere leaves the button, what is over does not', async () => {
  await follow();
  await screen.findByText(/Living room/);
  // Full slots leave the name and thus the button; an expired pairing clears the name, and the
  // button goes with it.
  backend.turn('slots-full');
  await approve();
  await screen.findByText(/^All device slots are in use/);
  backend.turn('pairings-run-out');
  await approve();
  await screen.findByText(/^This QR code expired/);
  expect(screen.queryByRole('button', { name: 'Link TV' })).toBeNull();
});

test('only an owner is asked, and only once it is known who is signed in', async () => {
  const { become } = await follow({ ...OWNER, isAuthenticated: false, authHydrating: true });
  expect(screen.getByText('Loading...')).toBeTruthy();
  become({ ...OWNER, userRole: 'child' });
  await screen.findByText(/^Sign in to Corvath as the subscription owner/);
  expect(asked('tv-pairing')).toBe(0);
  become(OWNER);
  await screen.findByText(/Living room/);
  backend.turn('plan-expired');
  // The challenge is unchanged, but another account makes the effect run again, and this time the
  // preview is refused.
  become({ ...OWNER, user: { id: 2 } });
  await waitFor(() => screen.getByText(/^An active paid subscription is required/));
});
