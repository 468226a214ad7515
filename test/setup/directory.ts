import { execFileSync } from 'node:child_process';
import fs from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { freePort } from './ports.ts';
import { findProgram, startServer } from './programs.ts';

const base = 'dc=club,dc=test';
const person = (uid: string, cn: string, password: string): string =>
  `dn: uid=${uid},${base}\nobjectClass: inetOrgPerson\nuid: ${uid}\ncn: ${cn}\nsn: ${cn}\nmail: ${uid}@club.test\nuserPassword: ${password}\n`;
const group = (cn: string, member: string): string =>
  `dn: cn=${cn},${base}\nobjectClass: groupOfNames\ncn: ${cn}\nmember: ${member}\n`;

/** A small club: Anna is among the guides, and these among the staff. */
const entries = [
  `dn: ${base}\nobjectClass: domain\ndc: club\n`,
  person('anna', 'Anna', 'segreta'),
  person('eva', 'Eva (staff)', 'altra'),
  group('guides', `uid=anna,${base}`),
  group('staff', `cn=guides,${base}`),
];

export interface TestDirectory {
  url: string;
  baseDN: string;
  stop(): Promise<void>;
}

/** A directory server that takes an empty password for a guest's, as many do; with more lines of settings. */
export async function startDirectory(...more: string[]): Promise<TestDirectory> {
  const folder = await fs.mkdtemp(path.join(os.tmpdir(), 'directory-'));
  const file = (name: string): string => path.join(folder, name);
  const schemas = ['core', 'cosine', 'inetorgperson'].map(
    (name) => `include /etc/ldap/schema/${name}.schema`,
  );
  const settings = [
    ...schemas,
    'modulepath /usr/lib/ldap',
    'moduleload back_mdb',
    `pidfile ${file('pid')}`,
    'allow bind_anon_dn',
    ...more,
    'database mdb',
    `suffix ${base}`,
    `directory ${folder}`,
  ];
  await fs.writeFile(file('slapd.conf'), `${settings.join('\n')}\n`);
  await fs.writeFile(file('club.ldif'), entries.join('\n'));
  const program = findProgram('slapd') ?? 'slapd';
  execFileSync(program, ['-T', 'add', '-f', file('slapd.conf'), '-l', file('club.ldif')]);
  const port = await freePort();
  const url = `ldap://127.0.0.1:${port}`;
  const stop = await startServer('slapd', ['-f', file('slapd.conf'), '-h', url, '-d', '0'], port);
  return {
    url,
    baseDN: base,
    async stop() {
      await stop();
      await fs.rm(folder, { recursive: true, force: true });
    },
  };
}
