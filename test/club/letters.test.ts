import { readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { fillClub } from '../../src/app/rules/fill-template.ts';

const folder = 'src/assets/resources';

test.each(readdirSync(folder).filter((name) => /\.html?$/.test(name)))(
  '%s asks for nothing of the club that the settings lack',
  (name) => {
    expect(fillClub(readFileSync(`${folder}/${name}`, 'utf8'))).not.toContain('{club');
  },
);
