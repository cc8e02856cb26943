import type { TextKey } from '@/i18n/textKey';
import type { VPNModule } from '@/platform/vpnModule';
import { searchText } from '@/tools/searchText';
import { createStore } from '@/tools/store';

export interface InstalledApp {
  label: string;
  packageName: string;
}

interface SplitTunnel {
  state: 'loading' | 'ready' | 'failed';
  /** By their names. */
  apps: readonly InstalledApp[];
  /** What the native side holds: also applications that are no longer installed, which stay excluded. */
  saved: ReadonlySet<string>;
  excluded: ReadonlySet<string>;
  isSaving: boolean;
}

type NativeLists = Pick<VPNModule, 'getInstalledApps' | 'getSplitTunnelApps' | 'setSplitTunnelApps'>;

/** The choice of the applications that connect past the tunnel. */
export function createSplitTunnel(native: NativeLists | undefined) {
  const store = createStore<SplitTunnel>({
    state: 'loading',
    apps: [],
    saved: new Set(),
    excluded: new Set(),
    isSaving: false,
  });
  const { patch } = store;

  /** Both lists or none: a choice made without the exclusions would wipe them. */
  async function load(): Promise<void> {
    patch({ state: 'loading' });
    try {
      const [apps, excluded] = await Promise.all([
        native?.getInstalledApps?.() ?? [],
        native?.getSplitTunnelApps?.() ?? [],
      ]);
      const saved = new Set(excluded);
      patch({ state: 'ready', apps: byLabel(apps), saved, excluded: saved });
    } catch {
      patch({ state: 'failed' });
    }
  }

  function toggle(packageName: string): void {
    const excluded = new Set(store.get().excluded);
    if (!excluded.delete(packageName)) excluded.add(packageName);
    patch({ excluded });
  }

  /** The text that says why nothing was saved; null when all is. */
  async function save(): Promise<TextKey | null> {
    const { excluded, isSaving } = store.get();
    if (isSaving) return null;
    if (!native?.setSplitTunnelApps) return 'splitTunnel.unsupported';
    patch({ isSaving: true });
    try {
      await native.setSplitTunnelApps([...excluded]);
      patch({ saved: excluded });
      return null;
    } catch {
      return 'splitTunnel.saveFailedBody';
    } finally {
      patch({ isSaving: false });
    }
  }

  return { ...store, load, toggle, save };
}

export function isChanged({ saved, excluded }: Pick<SplitTunnel, 'saved' | 'excluded'>): boolean {
  return saved.size !== excluded.size || [...excluded].some((name) => !saved.has(name));
}

export function findApps(apps: readonly InstalledApp[], search: string): readonly InstalledApp[] {
  const text = searchText(search.trim());
  if (!text) return apps;
  return apps.filter(
    ({ label, packageName }) => searchText(label).includes(text) || searchText(packageName).includes(text),
  );
}

/** One collator for all comparisons: the plain text comparison looks its language up each time. */
function byLabel(apps: readonly InstalledApp[]): InstalledApp[] {
  const { compare } = new Intl.Collator();
  return [...apps].sort((a, b) => compare(a.label, b.label));
}
