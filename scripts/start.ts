/*
 * Serves the built browser version from the development backend, on PORT or 8080 and the port
 * after it. Both ports are checked before the build, so a taken one is reported without the wait.
 */
import { startBackend } from '../backend/server';
import { requireFreePort, requireNode } from './environment';
import { buildWeb, STATE_FILE, WEB_DIR } from './webBuild';

async function start(): Promise<void> {
  requireNode();
  const port = Number(process.env.PORT) || 8080;
  await requireFreePort(port);
  await requireFreePort(port + 1);
  buildWeb();
  const backend = await startBackend({
    port,
    fallbackPort: port + 1,
    staticDir: WEB_DIR,
    stateFile: STATE_FILE,
  });
  console.log(`Corvath VPN is ready: ${backend.url}`);
  console.log(
    `The service's side:   ${backend.url}/dev/ (sign-in codes are ${backend.state.control.emailCode})`,
  );
}

void start();
