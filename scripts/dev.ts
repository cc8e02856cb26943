/*
 * Runs the development backend in this process and Expo's web server as a child. The backend has
 * to start first, since the child gets its addresses through the environment. By default they take
 * ports 8080 and 8081, and the web server 8082.
 */
import { spawn } from 'node:child_process';
import { resolve } from 'node:path';
import { startBackend } from '../backend/server';
import { requireFreePort, requireNode } from './environment';

/** The browser version with hot reload, on a port next to the backend's two. */
async function develop(): Promise<void> {
  requireNode();
  // A PORT that is absent, 0 or no number falls back to 8080.
  const port = Number(process.env.PORT) || 8080;
  for (const needed of [port, port + 1, port + 2]) await requireFreePort(needed);
  const backend = await startBackend({ port, fallbackPort: port + 1 });
  console.log(
    `The service's side: ${backend.url}/dev/ (sign-in codes are ${backend.state.control.emailCode})`,
  );
  const cli = resolve(__dirname, '../node_modules/expo/bin/cli');
  const metro = spawn(process.execPath, [cli, 'start', '--web', '--localhost', '--port', String(port + 2)], {
    stdio: 'inherit',
    env: {
      ...process.env,
      EXPO_NO_TELEMETRY: '1',
      EXPO_PUBLIC_API_BASE_URL: backend.url,
      EXPO_PUBLIC_API_FALLBACK_URL: backend.fallbackUrl,
      EXPO_PUBLIC_UPDATE_ORIGIN: backend.url,
      EXPO_PUBLIC_WEB_ORIGIN: backend.url,
    },
  });
  // The backend would keep this process alive, so the end of the web server ends both.
  metro.on('exit', (code) => process.exit(code ?? 0));
}

void develop();
