// `npm run design`: the app for whoever designs or tests it, with the tools for that. Only this machine gets in.
import { spawn, spawnSync } from 'node:child_process';

const { status } = spawnSync('node', ['scripts/build.mjs'], { stdio: 'inherit' });
if (status !== 0) process.exit(status ?? 1);

const host = spawn('node', ['dist/host.mjs'], {
  env: { ...process.env, DESIGN: 'true' },
  stdio: ['ignore', 'pipe', 'inherit'],
});
host.stdout.on('data', (text) => {
  process.stdout.write(text);
  const [, address] = /The app is ready: (\S+)/.exec(text) ?? [];
  if (address) console.log(`Design it here: ${address}client/design.html`);
});
host.on('exit', (code) => (process.exitCode = code ?? 0));
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => host.kill(signal));
