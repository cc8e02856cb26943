import { useEffect, useState } from 'react';
import { afterInteractions } from '@/tools/afterInteractions';

const DELAY_MS = 700;

/** Turns true when the screen has been usable for a moment: only then does it load what isn't urgent. */
export function useReady(): boolean {
  const [isReady, setReady] = useState(false);
  useEffect(() => afterInteractions(() => setReady(true), DELAY_MS).cancel, []);
  return isReady;
}
