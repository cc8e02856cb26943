import { useState } from 'react';
import { useStore } from '@/tools/store';
import { stillPage } from './stillPage';

/** The latest value, or on a page that has to stand still the one that it began with. */
export function useStillValue<T>(latest: T): T {
  const isStill = useStore(stillPage);
  const [held, hold] = useState({ value: latest });
  if (!isStill && held.value !== latest) hold({ value: latest });
  return isStill ? held.value : latest;
}
