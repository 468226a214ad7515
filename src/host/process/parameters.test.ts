import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { Parameters } from './parameters.ts';

test.each(['{"key": "secr', '[]', ''])(
  'with the damaged file %j the app starts with its settings',
  (text) => {
    const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'parameters-'));
    const error = vi.spyOn(console, 'error').mockReturnValue();
    onTestFinished(() => {
      fs.rmSync(folder, { recursive: true });
      error.mockRestore();
    });
    const file = path.join(folder, 'club-parameters.json');
    fs.writeFileSync(file, text);
    const parameters = new Parameters(file, { key: 'given' });
    expect(parameters.all).toEqual({ key: 'given' });
    expect(error.mock.calls).toEqual([[expect.stringContaining(file)]]);

    parameters.change({ par: 'key', new: 'other' });
    expect(new Parameters(file, {}).all).toEqual({ key: 'other' });
    const kept = fs.readdirSync(folder).find((name) => name.includes('damaged'));
    expect(fs.readFileSync(path.join(folder, kept!), 'utf8')).toBe(text);
  },
);
