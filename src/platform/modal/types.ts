import type { ReactNode } from 'react';

export interface ModalWindowProps {
  /** The back key was pressed, or Escape on a keyboard. */
  onRequestClose: () => void;
  label?: string;
  /** It only fades away: what lies below can be used already. */
  isLeaving?: boolean;
  children: ReactNode;
}
