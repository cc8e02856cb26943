import { readdirSync } from 'node:fs';
import { resolve } from 'node:path';
import { requireNode } from './environment';

export interface Measurement {
  name: string;
  /** What was measured against the plain floor of the same run, or in the unit of its name. */
  ratio?: number;
  value?: number;
  limit: number;
}

const FOLDER = resolve(__dirname, '../bench');

async function bench(): Promise<void> {
  requireNode();
  let slow = 0;
  for (const file of readdirSync(FOLDER).filter((name) => name.endsWith('.ts')).sort()) {
    const { run } = (await import(resolve(FOLDER, file))) as { run?: () => Promise<Measurement[]> };
    for (const { name, ratio, value, limit } of (await run?.()) ?? []) {
      const measured = ratio ?? value ?? Number.NaN;
      const fine = measured <= limit;
      if (!fine) slow += 1;
      console.log(`${fine ? 'ok  ' : 'SLOW'} ${name}: ${measured.toFixed(2)} (limit ${limit})`);
    }
  }
  process.exit(slow > 0 ? 1 : 0);
}

void bench();
