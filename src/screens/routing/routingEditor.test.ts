/*
 * Tests the routing editor without a screen, on services that live in memory. openEditor builds an
 * editor that works, and each test replaces only the service it is about. The cases follow a
 * change from edit to apply: kept as a draft, saved, handed to the engine, and then, if wanted,
 * followed by a reconnect whose result decides the notice.
 */
import { place } from '@/core/testing';
import { DEFAULT_ROUTING_PREFS, type RoutingPrefs } from '@/routing/preferences';
import { createRoutingEditor, hasChanges, type RoutingEditorServices } from './routingEditor';

const SWEDEN = place('se-1', 'SE');
const PROFILE = '{"rules":[{"outbound":"direct","domain_suffix":["a.example","b.example"]}]}';
/**
 * setImmediate comes after the promise callbacks that are already queued, so one wait is enough
 * for the chained loads of these in-memory services.
 */
const settled = () => new Promise((resolve) => setImmediate(resolve));

/**
 * Returns an editor that has finished loading, along with the records of what it did. Entries in
 * over win, because they are spread last; state is what the tunnel reports throughout the test.
 */
async function openEditor(over: Partial<RoutingEditorServices> = {}, state = 'connected') {
  const stored: RoutingPrefs[] = [];
  // Starts unknown and is filled by refresh, so each editor opened here begins without a
  // subscription list and has to fetch it.
  let profile: string | null = null;
  // The result true means that the switch was accepted, not yet that the tunnel is up; the
  // reconnect table below varies the two separately.
  const switchLocation = jest.fn<Promise<boolean | 'superseded'>, [unknown]>(async () => true);
  const refresh = jest.fn(async () => {
    profile = PROFILE;
    return [];
  });
  const editor = createRoutingEditor({
    load: async () => DEFAULT_ROUTING_PREFS,
    save: async (prefs) => void stored.push(prefs),
    loadDraft: async () => null,
    keepDraft: async () => undefined,
    handOver: async () => undefined,
    storage: { getSubscriptionRoutingOverlay: async () => profile },
    catalogue: { refresh },
    vpn: { getSnapshot: () => ({ state, context: { location: SWEDEN } }), switchLocation } as never,
    ownTriesOver: async () => undefined,
    ...over,
  });
  const close = editor.open();
  await settled();
  return { editor, close, stored, switchLocation, refresh };
}

test('changes outlive an application that ends before the user has decided, and nothing else', async () => {
  let draft: RoutingPrefs | null = null;
  const services = {
    loadDraft: async () => draft,
    keepDraft: async (prefs: RoutingPrefs | null) => void (draft = prefs),
  };
  const { editor: ended } = await openEditor(services);
  // This editor is never closed, which stands for an application that ended: the draft has to be
  // written by the change itself.
  ended.addRule({ domain_suffix: ['a.example'] }, 'block');

  const { editor, close } = await openEditor(services);
  expect(editor.get().prefs.customRules).toHaveLength(1);
  expect(hasChanges(editor.get())).toBe(true);
  await editor.apply({ reconnect: false });
  // Applying removes the draft, as the rules are now stored for good.
  expect(draft).toBeNull();
  editor.edit({ defaultMode: 'direct' });
  close();
  // Closing in the ordinary way drops the draft of the edit just made, unlike the end of the
  // application above.
  expect(draft).toBeNull();
});

test('only a real change can be applied', async () => {
  const { editor, stored } = await openEditor();
  editor.edit({ defaultMode: 'direct' });
  expect(hasChanges(editor.get())).toBe(true);
  // The default is 'vpn-on', so this second edit leads back to the stored value. Changes are found
  // by comparing, not by counting edits.
  editor.edit({ defaultMode: 'vpn-on' });
  expect(hasChanges(editor.get())).toBe(false);
  // Without a change apply saves nothing, even when a reconnect is asked for.
  await editor.apply({ reconnect: true });
  expect(stored).toEqual([]);
});

test('of two equal rules made in one moment each can be removed alone', async () => {
  const { editor } = await openEditor();
  editor.addRule({ domain_suffix: ['a.example'] }, 'block');
  editor.addRule({ domain_suffix: ['a.example'] }, 'block');
  const [first, second] = editor.get().prefs.customRules;
  // Both rules are made in the same moment with the same content, so the id can rest on neither
  // time nor content alone.
  expect(first!.id).not.toBe(second!.id);
  editor.removeRule(second!);
  expect(editor.get().prefs.customRules).toEqual([first]);
});

test('a subscription list that is not known yet is fetched once', async () => {
  const { editor, refresh } = await openEditor();
  expect(refresh).toHaveBeenCalledTimes(1);
  // The profile has one rule with two domains, and direct is 2: domains are counted, not rules.
  expect(editor.get().listCounts).toMatchObject({ direct: 2, proxy: 0, block: 0 });
});

test('a running tunnel restarts where it was, once for two presses', async () => {
  const { editor, stored, switchLocation } = await openEditor();
  editor.edit({ defaultMode: 'direct' });
  // The second call starts before the first has finished, so it meets an apply that is under way
  // and must not save or switch again.
  await Promise.all([editor.apply({ reconnect: true }), editor.apply({ reconnect: true })]);
  expect(stored).toHaveLength(1);
  expect(switchLocation.mock.calls).toEqual([[SWEDEN]]);
  expect(editor.get().notice).toEqual({ type: 'success', text: 'routing.savedBody' });
});

test('a tunnel that went down while the question stood is left down', async () => {
  // The tunnel is idle although the call below asks for a reconnect. The editor has to look at the
  // present state and not trust the answer given earlier; the rules are saved all the same.
  const { editor, switchLocation } = await openEditor({}, 'idle');
  editor.edit({ defaultMode: 'direct' });
  await editor.apply({ reconnect: true });
  expect(switchLocation).not.toHaveBeenCalled();
  expect(editor.get().notice?.type).toBe('success');
});

const fail = async () => {
  throw new Error('disk');
};

// Saving and handing over are separate steps, and a failure in either has the same result: an
// error, changes that still count as unapplied, and no restart of the tunnel.
test.each<[string, Partial<RoutingEditorServices>]>([
  ['they can not be saved', { save: fail }],
  ['the engine does not take them', { handOver: fail }],
])('when %s, the rules wait to be applied again', async (_case, services) => {
  const { editor, switchLocation } = await openEditor(services);
  editor.edit({ defaultMode: 'direct' });
  await editor.apply({ reconnect: true });
  expect(editor.get().notice).toEqual({ type: 'error', text: 'routing.saveError' });
  expect(hasChanges(editor.get())).toBe(true);
  expect(switchLocation).not.toHaveBeenCalled();
});

// The columns are what switchLocation returns, the tunnel's state at that moment, and its state
// once its own tries are over. A refusal fails at once. In the other two rows the switch returns
// true with the tunnel in error, and the final state decides: error gives the failure text,
// connected gives success.
test.each([
  ['is refused', false, 'idle', 'idle', 'routing.savedReconnectFailed'],
  ['fails', true, 'error', 'error', 'routing.savedReconnectFailed'],
  ['succeeds at the second try', true, 'error', 'connected', 'routing.savedBody'],
])(
  'a reconnect that %s tells how it ended; the rules are saved',
  async (_case, outcome, after, end, text) => {
    // getSnapshot returns this same object each time, so the editor sees the states that the two
    // functions write into it.
    const vpn = { state: 'connected', context: { location: SWEDEN } };
    const switchLocation = async () => {
      vpn.state = after;
      return outcome;
    };
    const { editor } = await openEditor({
      vpn: { getSnapshot: () => vpn, switchLocation } as never,
      ownTriesOver: async () => void (vpn.state = end),
    });
    editor.edit({ defaultMode: 'direct' });
    await editor.apply({ reconnect: true });
    expect(editor.get().notice?.text).toBe(text);
    // Holds for all three rows: a failed reconnect does not turn saved rules back into pending
    // changes.
    expect(hasChanges(editor.get())).toBe(false);
  },
);

// After a failed load the editor has only the usual values. Storing an edit on top of those would
// wipe the user's real choices, so edit and apply must leave storage untouched.
test('choices that can not be read are not replaced by the usual ones', async () => {
  const { editor, stored } = await openEditor({ load: fail });
  expect(editor.get().notice?.type).toBe('error');
  editor.edit({ defaultMode: 'direct' });
  await editor.apply({ reconnect: false });
  expect(stored).toEqual([]);
});
