import type { ReactNode } from 'react';

/** The system lays everything out in its own direction. */
export function DirectionRoot({ children }: { children: ReactNode }) {
  return children;
}
