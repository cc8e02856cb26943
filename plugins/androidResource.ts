/*
 * Writes one file below app/src/main/res while the native project is being generated, making its
 * folder first, since a resource type such as "xml" may not have one yet.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { withDangerousMod } from 'expo/config-plugins';
import type { ExpoConfig } from 'expo/config';

/** Adds a file to the resources of the generated Android project. */
export function withResource(given: ExpoConfig, path: string, content: string | Buffer): ExpoConfig {
  return withDangerousMod(given, [
    'android',
    async (change) => {
      const file = join(change.modRequest.platformProjectRoot, 'app/src/main/res', path);
      await mkdir(dirname(file), { recursive: true });
      await writeFile(file, content);
      // Expo hands this object on to the next change.
      return change;
    },
  ]);
}
