// `npm run phone`: the app as `npm start` runs it, and beside it the launcher in a browser, on a port of its own. The first
// time it fetches the hybrid host, which needs a network.
import { spawn, spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { serveLauncher } from './serve-launcher.mjs';

const { LAUNCHERS, LAUNCHER_PORT, PORT = '8080' } = process.env;

function run(command, args, cwd = '.') {
  const { status } = spawnSync(command, args, { cwd, stdio: 'inherit', shell: process.platform === 'win32' });
  if (status !== 0) process.exit(status ?? 1);
}

run('node', ['scripts/build.mjs']);
if (!existsSync('phone/node_modules'))
  run('npm', ['ci', '--ignore-scripts', '--no-audit', '--no-fund'], 'phone');
if (!existsSync('phone/platforms/browser')) run('npx', ['cordova', 'prepare', 'browser'], 'phone');

const { origin, server } = await serveLauncher(Number(LAUNCHER_PORT ?? Number(PORT) + 1));
const launchers = [LAUNCHERS, origin].filter(Boolean).join(',');
const host = spawn('node', ['dist/host.mjs'], {
  env: { ...process.env, LAUNCHERS: launchers },
  stdio: ['ignore', 'pipe', 'inherit'],
});
host.stdout.on('data', (text) => {
  process.stdout.write(text);
  if (text.includes('The app is ready')) console.log(`The launcher is ready: ${origin}/`);
});
host.on('exit', (code) => {
  server.close();
  server.closeAllConnections();
  process.exitCode = code ?? 0;
});
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => host.kill(signal));
