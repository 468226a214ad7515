import { afterEach, expect, test } from 'vitest';
import { PhoneApp } from '../../../test/setup/phone-app.ts';
import { failure, PluginRecorder } from '../../../test/setup/plugin-recorder.ts';
import './phone.ts';

const phone = new PluginRecorder('TTS', 'plugins.speechRecognition');
let app: PhoneApp;
afterEach(() => {
  phone.answers = {};
  phone.silent.clear();
});

test.each<[string, object, unknown[], object, object]>([
  ['isRecognitionAvailable', {}, [], { result: 'isRecognitionAvailable' }, { error: '0' }],
  ['hasPermission', { onlyMicrophone: true }, [true], { result: 'hasPermission' }, { error: '0' }],
  ['requestPermission', {}, [], { result: true }, { result: false }],
  ['speak', { msg: { text: 'a' } }, [{ text: 'a' }], { result: true }, { error: '0' }],
  [
    'startListening',
    { options: { matches: 2 } },
    [{ matches: 2 }],
    { result: 'startListening' },
    { result: '0' },
  ],
  ['stopListening', {}, [], { result: true }, { result: '0' }],
  ['getSupportedLanguages', {}, [], { result: 'getSupportedLanguages' }, { result: '0' }],
])('%s %j', async (command, params, values, succeeded, refused) => {
  app = new PhoneApp();
  expect(await app.ask('speech', command, params)).toEqual(succeeded);
  expect(phone.taken()[0]).toEqual([command, ...values]);
  phone.answers[command] = failure('0');
  expect(await app.ask('speech', command, params)).toEqual(refused);
  phone.taken();
});

test('whoever ends a text lets all know that wait for it', async () => {
  app = new PhoneApp();
  phone.answers['speak'] = new Promise(() => {});
  const speak = (text: string): Promise<unknown> => app.ask('speech', 'speak', { msg: { text } });
  const first = speak('a');
  app.tell('speech', 'stopSpeak');
  expect(await first).toEqual({ result: true });
  const second = speak('b');
  expect(await speak('')).toEqual({ result: true });
  expect(await second).toEqual({ result: true });
  expect(phone.taken()).toEqual([['speak', { text: 'a' }], ['stop'], ['speak', { text: 'b' }], ['stop']]);
});

test('an app that follows the guesses hears them as events, until it stops', async () => {
  app = new PhoneApp();
  phone.silent.add('startListening');
  const options = { showPartial: true };
  expect(await app.ask('speech', 'startListening', { options })).toEqual({ result: [] });
  const [{ report }] = phone.calls as [(typeof phone.calls)[0]];
  for (const heard of [['ci'], ['ciao', 'ciò']]) report(heard);
  expect(app.sent.slice(1).map(({ id, content }) => [id, content])).toEqual([
    ['onSpeechRecognized', ['ci']],
    ['onSpeechRecognized', ['ciao', 'ciò']],
  ]);
  phone.taken();
  new PhoneApp().stop();
  expect(phone.taken()).toEqual([]);
  app.stop();
  expect(phone.taken()).toEqual([['stopListening']]);
});
