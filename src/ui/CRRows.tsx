import { CRRow, type CRRowProps } from './CRRow';

interface CRRowsProps {
  /** What is false has no row now. */
  rows: (Omit<CRRowProps, 'last'> | false)[];
}

/** The rows of one card, with dividers between them. */
export function CRRows({ rows }: CRRowsProps) {
  const shown = rows.filter((row) => row !== false);
  return shown.map((row, index) => <CRRow key={row.label} {...row} last={index === shown.length - 1} />);
}
