import fs from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { outcome } from '../../test/setup/waiting.ts';
import { Papaparse } from './csv.ts';
import type { StorageKind } from '../shared/files/contract.ts';
import { NodeDriver } from './fs/node/node-driver.ts';
import { csvPlace } from './services/csv-place.ts';

let folder: string;
let csv: Papaparse;

beforeAll(async () => {
  folder = await fs.mkdtemp(path.join(os.tmpdir(), 'csv-'));
  await fs.mkdir(path.join(folder, 'files'));
  Papaparse.place = csvPlace;
  csv = new Papaparse();
});
afterAll(() => fs.rm(folder, { recursive: true }));

const fileOf = (name: string, type?: StorageKind) => new NodeDriver({ rootPath: folder }).file(name, type);

test('texts are read and written', () => {
  expect(csv.parseString('nome;km\nAnna;12\nEva;9').data).toEqual([
    ['nome', 'km'],
    ['Anna', '12'],
    ['Eva', '9'],
  ]);
  expect(csv.unparse([['a,b', 1]])).toBe('"a,b",1');
});

test('a file is read in pieces, letters on their edges and the mark before the text included', async () => {
  const rows = 30_000;
  await fs.writeFile(path.join(folder, 'files/giri.csv'), `\uFEFFnome,km\n${'È,1\n'.repeat(rows)}`);
  const config = { header: true, skipEmptyLines: true };
  const { data } = await outcome(csv.parseFile(fileOf('giri.csv'), config));
  expect(config).toHaveProperty('complete');
  expect(data.length).toBe(rows);
  expect(data.every((row) => row.nome === 'È')).toBe(true);
});

test('whatever fails reaches the caller', async () => {
  await fs.writeFile(path.join(folder, 'files/a.csv'), 'a,b');
  const step = (): never => {
    throw new Error('Too long');
  };
  await expect(outcome(csv.parseFile(fileOf('none.csv')))).rejects.toThrow('ENOENT');
  await expect(outcome(csv.parseFile(fileOf('a.csv'), { step }))).rejects.toThrow('Too long');
  const outside = Object.assign(fileOf('a.csv'), { type: 'other' });
  await expect(outcome(csv.parseFile(outside))).rejects.toThrow('Invalid path');
});
