import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { deserialize, serialize } from 'node:v8';
import type { BackendState } from './state';

const SAVE_EVERY_MS = 1000;

/**
 * Carries accounts, sessions and payments over a restart, so that it signs nobody out; what the switches set
 * starts anew. Gives the function that saves for the last time.
 */
export function keepState(state: BackendState, file: string): () => void {
  const shape = shapeOfState();
  try {
    const saved = deserialize(readFileSync(file));
    if (saved.shape === shape) Object.assign(state, saved.lasting);
  } catch {
    // Without a file that can be read, the backend starts anew.
  }
  let written: Buffer | null = null;
  const save = () => {
    // Uploaded files are too large to be copied every second.
    const { control: _control, requests: _requests, files: _files, ...lasting } = state;
    const content = serialize({ shape, lasting });
    if (written?.equals(content)) return;
    // The folder of built files may be removed at any time.
    mkdirSync(dirname(file), { recursive: true });
    // Renamed into place: a stop in the middle leaves the last whole file.
    writeFileSync(`${file}.new`, content);
    renameSync(`${file}.new`, file);
    written = content;
  };
  const timer = setInterval(save, SAVE_EVERY_MS);
  return () => {
    clearInterval(timer);
    save();
  };
}

/** Changes with the files that describe the state: what an earlier version saved isn't read. */
function shapeOfState(): string {
  const hash = createHash('sha256');
  for (const name of ['state.ts', 'commerceState.ts']) hash.update(readFileSync(join(__dirname, name)));
  return hash.digest('hex');
}
