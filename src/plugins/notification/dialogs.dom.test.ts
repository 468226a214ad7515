import { expect, test, vi } from 'vitest';
import { PhoneApp } from '../../../test/setup/phone-app.ts';
import { lend } from '../../web/phone/host.ts';
import './dialogs.ts';

test("all apps' dialogs open one after another, and each answer goes to its own app", async () => {
  const opened: unknown[][] = [];
  let close: (answer: any) => void;
  const open = (...args: unknown[]) => {
    opened.push(args);
    return new Promise<any>((done) => (close = done));
  };
  let platform = 'Android';
  lend({
    dialogs: { alert: open, confirm: open, prompt: open, beep() {} },
    device: { read: () => ({ platform, uuid: '', model: '', version: '' }), name: async () => '' },
  });
  const [club, other] = [new PhoneApp(), new PhoneApp('Other')];
  const answers = [
    club.ask('notification', 'confirm', { message: 7, buttonLabels: [1, 2] }),
    other.ask('notification', 'alert', { message: 'Ciao', title: 'Club' }),
    club.ask('notification', 'prompt', { message: 'Nome?', defaultText: 'Anna' }),
  ];
  await vi.waitUntil(() => opened.length);
  platform = 'iOS';
  expect(opened).toEqual([['7', undefined, ['1', '2']]]);
  close!(2);
  await vi.waitUntil(() => opened.length > 1);
  close!(undefined);
  expect(await Promise.all(answers.slice(0, 2))).toEqual([{ result: 2 }, { result: true }]);

  const asked = performance.now();
  await vi.waitUntil(() => opened.length > 2);
  expect(performance.now() - asked).toBeGreaterThan(300); // or an iPhone would hide the keyboard at once
  expect(opened.slice(1)).toEqual([
    ['Ciao', 'Club', undefined],
    ['Nome?', undefined, undefined, 'Anna'],
  ]);
  close!({ buttonIndex: 1, input1: 'Eva' });
  expect(await answers[2]).toEqual({ result: { buttonIndex: 1, input1: 'Eva' } });
});
