import { expect, test } from 'vitest';
import { memoTypes, plainText, type MemoCode, type MemoFacts } from './memo-types.ts';

const concluded = { Stato: 'E', Annotazione: 'Grazie <a> tutti', InviaNotifica: false } as const;
const cancelled = { Stato: 'A', Annotazione: ' \n', InviaNotifica: false } as const;
const announced = { ...concluded, InviaNotifica: true };
const who = { nick: 'Ada', title: 'Lago' };

test.each<[MemoCode, string | null, MemoFacts, string]>([
  ['U', 'NotifUtenti', { nick: '"Ada" <3' }, 'Si è registrato: <b>&quot;Ada&quot; &lt;3</b>'],
  ['E', 'NotifEventi', { ...who, ...concluded }, '<b>Ada</b> ha creato un nuovo evento: <b>Lago</b>'],
  ['E', 'NotifEventi', { title: 'Lago', ...announced, day: '05/03/2024' }, '<b>Lago</b> - 05/03/2024'],
  ['E', 'NotifEventi', { title: 'Lago', ...concluded }, ''],
  ['G', 'NotifGiri', who, '<b>Ada</b> ha inserito un nuovo giro: <b>Lago</b>'],
  ['M', 'NotifMercha', who, '<b>Ada</b> ha inserito un nuovo gadget: <b>Lago</b>'],
  ['P', 'NotifPartecipa', who, "<b>Ada</b>  partecipa all'evento: <b>Lago</b>"],
  ['V', 'NotifVideo', who, '<b>Ada</b> ha inserito un nuovo video: <b>Lago</b>'],
  ['R', 'NotifPrenota', { nick: 'Ada', title: null }, '<b>Ada</b> ha prenotato: <b></b>'],
  ['N', 'NotifPartecipa', who, "<b>Ada</b> NON partecipa all'evento: <b>Lago</b>"],
  ['D', 'NotifEventi', who, "<b>Ada</b> ha rimosso l'evento: <b>Lago</b>"],
  [
    'C',
    'NotifEventi',
    { ...who, ...concluded },
    "<b>Ada</b> ha concluso l'evento: <b>Lago</b><br>Grazie &lt;a&gt; tutti",
  ],
  ['C', 'NotifEventi', { ...who, ...cancelled }, "<b>Ada</b> ha annullato l'evento: <b>Lago</b>"],
  ['A', 'NotifEventi', { title: 'Lago', ...concluded }, ''],
  ['O', null, who, '<b>Ada</b> ha modificato la sua prenotazione per: <b>Lago</b>'],
  ['L', null, who, '<b>Ada</b> ha eliminato la sua prenotazione per: <b>Lago</b>'],
  ['W', 'NotifNews', who, '<b>Ada</b> ha inserito una news: <b>Lago</b>'],
  ['T', 'NotifTT', who, "<b>Ada</b>  partecipa al terzo tempo dell'evento: <b>Lago</b>"],
  ['Z', 'NotifTT', who, "<b>Ada</b> NON partecipa al terzo tempo dell'evento: <b>Lago</b>"],
])('a memo "%s" goes to %s', (type, flag, facts, text) => {
  expect([memoTypes[type].push, memoTypes[type].text(facts)]).toEqual([flag, text]);
});

test.each([
  ['<b>Ada &amp; &quot;Bo&quot;</b> ha<br>&lt;b&gt;', 'Ada & "Bo" ha<br><b>'],
  ['&amp;lt;', '&lt;'],
  [null, ''],
])('phones show the memo %j as %j', (memo, text) => {
  expect(plainText(memo)).toBe(text);
});
