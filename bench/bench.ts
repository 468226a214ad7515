/*
 * Runs in two roles, told apart by the second argument. Without it, the process starts this same
 * script once for each chosen subject and copies what the child prints. With it, the process
 * imports the one subject, prints its figures and exits.
 */
import { execFileSync } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import type { Figure } from './server-core.ts';

/**
 * Measures what is to stay fast and small, and prints each figure beside the one it is held against. Every subject has a
 * process of its own, so that none pays for another's memory. `npm run bench -- files` measures one subject.
 */
const subjects: Record<string, () => Promise<Figure[]>> = {
  // The imports happen on call, so a child loads the code of its own subject and the parent loads
  // none.
  server: async () => (await import('./server-core.ts')).measureServerCore(),
  queries: async () => (await import('./queries.ts')).measureQueries(),
  databases: async () => (await import('./other-databases.ts')).measureOtherDatabases(),
  files: async () => (await import('./files.ts')).measureFiles(),
  maps: async () => (await import('./data-maps.ts')).measureDataMaps(),
  lists: async () => (await import('./lists.ts')).measureLists(),
  diagnostics: async () => (await import('./diagnostics.ts')).measureDiagnostics(),
  documents: async () => (await import('./documents.ts')).measureDocuments(),
  web: async () => (await import('./web-api.ts')).measureWebApi(),
  club: async () => (await import('./club.ts')).measureClub(),
  browser: async () => (await import('./club-browser.ts')).measureBrowser(),
  link: async () => (await import('./link.ts')).measureLink(),
  trip: async () => (await import('./trip.ts')).measureTrip(),
  phone: async () => (await import('./phone.ts')).measurePhone(),
  services: async () => (await import('./services.ts')).measureServices(),
  widgets: async () => (await import('./widgets.ts')).measureWidgets(),
  evening: async () => (await import('./evening.ts')).measureEvening(),
};

/**
 * Keeps three significant digits; the way through Number turns "1.23e+3" back into 1230.
 */
const rounded = (value: number): string => String(Number(value.toPrecision(3)));

function line({ what, measured, limit, unit }: Figure): string {
  // A figure that equals its limit still passes.
  const verdict = measured <= limit ? '' : '  <- too much';
  return `${what.padEnd(62)} ${rounded(measured).padStart(8)} ${rounded(limit).padStart(8)} ${unit}${verdict}`;
}

const [wanted, inside] = process.argv.slice(2);
if (inside) {
  for (const figure of await subjects[wanted!]!()) console.log(line(figure));
  // Connections or timers that a subject leaves open would keep the child alive, and the parent
  // waits for its end.
  process.exit(0);
}
console.log(`${'what'.padEnd(62)} measured  at most`);
for (const name of wanted ? [wanted] : Object.keys(subjects)) {
  // A child that fails makes execFileSync throw. It is caught for each subject, so the remaining
  // ones are still measured; the lines the child had printed by then are dropped.
  try {
    process.stdout.write(
      execFileSync(process.execPath, [fileURLToPath(import.meta.url), name, 'inside'], {
        stdio: ['ignore', 'pipe', 'ignore'],
      }),
    );
  } catch {
    console.log(`${name}: could not be measured; "npm run bench -- ${name} inside" says why`);
  }
}
