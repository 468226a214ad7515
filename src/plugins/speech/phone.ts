import { bridges, type Commands, type HostedApp } from '../../shared/bridge/phone.ts';
import { phone } from '../../web/phone/host.ts';
import { eitherWay, succeeds } from '../outcome.ts';

/** The phone speaks, and listens to its user. */

/** Whom the phone listens for. */
let listener: HostedApp | undefined;

const stop = async (): Promise<true> => {
  listener = undefined;
  await phone.recognition.stopListening();
  return true;
};

const commands = {
  isRecognitionAvailable: () => phone.recognition.isRecognitionAvailable(),
  hasPermission: ({ onlyMicrophone }) => phone.recognition.hasPermission(onlyMicrophone),
  requestPermission: ({ onlyMicrophone }) => succeeds(phone.recognition.requestPermission(onlyMicrophone)),
  async speak({ msg }) {
    await phone.voice.speak(msg);
    return true;
  },
  /** An empty text ends the one before. */
  stopSpeak: () => void succeeds(phone.voice.speak({ text: '' })),

  /** Gives what was heard, the best guess first. An app that wants to follow the guesses hears of them as events. */
  startListening({ options }: { options?: { showPartial?: boolean } }, request) {
    const follows = Boolean(options?.showPartial);
    if (follows) request.answer({ result: [] });
    listener = request.app;
    const finish = (result: unknown): void => {
      listener = undefined;
      request.answer({ result });
    };
    phone.recognition.startListening(
      options ?? {},
      (heard) => (follows ? request.sendEvent('SpeechRecognized', heard) : finish(heard)),
      finish, // apps tell a failure by its value: "0" means that the user has cancelled
    );
  },
  stopListening: () => eitherWay(stop()),
  getSupportedLanguages: () => eitherWay(phone.recognition.getSupportedLanguages()),
} satisfies Commands<'speech'>;

bridges['Speech'] = {
  commands,
  stopApp(app) {
    if (app === listener) void succeeds(stop());
  },
};
