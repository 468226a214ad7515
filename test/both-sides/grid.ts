import type { Waiting } from '../../src/shared/coroutine.ts';
import { bsRequirements } from '../../src/shared/widgets/bs/requirements.ts';
import { publish } from '../../src/server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../src/server/core/ui/definition.ts';
import { screen } from '../../src/server/core/ui/view.ts';
import { ride, writeRide } from './departure.ts';
import { startWith } from './start.ts';

/** An app made of the widgets of the grid family. */

const noteTree = [
  {
    class: 'BSModal',
    visible: true,
    closeButton: true,
    children: [
      {
        class: 'BSGroup',
        type: 'modalheader',
        children: [{ class: 'BSText', tag: 'h4', innerText: 'Nota' }],
      },
      {
        class: 'BSGroup',
        type: 'modalbody',
        children: [{ class: 'BSButton', innerText: 'Ho letto', _on: { onClick: 'read' } }],
      },
    ],
  },
] as const satisfies readonly Definition[];

/** The user dismisses it, or the server side takes it away. */
class Note extends screen(noteTree) implements HandlersOf<typeof noteTree> {
  static override requirements = bsRequirements;
  read(): void {
    this.close('read');
  }
}
publish('Test.Note', Note);

const tree = [
  {
    class: 'BSContainer',
    children: [
      {
        class: 'BSNavBar',
        children: [
          { class: 'BSNavSection', type: 'header' },
          {
            class: 'BSNavSection',
            children: [
              {
                class: 'BSNav',
                type: 'nav',
                children: [
                  { class: 'BSNavLink', innerText: 'Note', _on: { onClick: 'openNote' } },
                  { class: 'BSNavLink', innerText: 'Regole', _on: { onClick: 'showRules' } },
                  { class: 'BSNavLink', innerText: 'Domande', _on: { onClick: 'askAll' } },
                  { class: 'BSNavLink', innerText: 'Esci', _on: { onClick: 'leave' } },
                ],
              },
            ],
          },
        ],
      },
      {
        class: 'BSNav',
        type: 'tab',
        children: [
          { class: 'BSNavLink', active: true, innerText: 'Sabato' },
          { class: 'BSNavLink', innerText: 'Domenica', _on: { onClick: 'showSunday' } },
        ],
      },
      {
        class: 'BSCarousel',
        name: 'slides',
        controls: true,
        indicators: true,
        _on: { onChangePage: 'onSlide' },
        children: [
          { class: 'Container', innerText: 'Uno', style: { height: '90px' } },
          { class: 'Container', innerText: 'Due', style: { height: '90px' } },
        ],
      },
      {
        class: 'BSForm',
        horizontal: true,
        _on: { onSubmit: 'save' },
        children: [
          {
            class: 'BSInput',
            name: 'day',
            type: 'date',
            datePicker: true,
            formGroup: true,
            label: 'Giorno',
            sm: 9,
            value: '2012-05-03',
          },
          { class: 'BSButton', type: 'submit', innerText: 'Salva' },
        ],
      },
      { class: 'BSInput', name: 'start', type: 'datetime', datePicker: true, label: 'Partenza' },
      { class: 'BSInput', name: 'open', type: 'checkbox', label: 'Aperta' },
      { class: 'BSButton', innerText: 'Conserva', _on: { onClick: 'store' } },
      { class: 'BSButton', innerText: 'Giro', _on: { onClick: 'addLap' } },
      { class: 'BSAlert', name: 'rain', visible: false, dismissible: true, innerText: 'Pioggia' },
      { class: 'BSText', name: 'said', tag: 'p', innerText: '' },
      {
        class: 'BSModal',
        name: 'rules',
        visible: false,
        closeButton: true,
        children: [
          {
            class: 'BSGroup',
            type: 'modalheader',
            children: [{ class: 'BSText', tag: 'h4', innerText: 'Casco obbligatorio' }],
          },
        ],
      },
    ],
  },
  { ...ride, fills: { start: 'Start', open: 'Open' } },
] as const satisfies readonly Definition[];

class Ride extends screen(tree) implements HandlersOf<typeof tree> {
  static override requirements = bsRequirements;

  declare laps: number;

  override *onLoad(): Waiting<void> {
    this.laps = 0;
    yield* writeRide(this.app);
    yield* this.ride.load();
  }
  /** What has come here, for the test to read. */
  say(text: string): void {
    this.said.innerText = text;
  }
  showSunday(): void {
    this.slides.next();
  }
  onSlide({ page }: { page: number }): void {
    this.say(`Slide ${page}`);
  }
  save(): void {
    this.say(`Saved "${String(this.day.value)}"`);
  }
  *store(): Waiting<void> {
    yield* this.ride.save();
    yield* this.ride.load();
    const { Start, Open } = this.ride.row!;
    this.say(`Stored ${Start?.toISOString()}, ${Open}`);
  }
  addLap(): void {
    this.say(`${++this.laps} laps`);
  }
  showRules(): void {
    this.rules.visible = this.rain.visible = true;
  }
  openNote(): void {
    this.app.show(Note, { owner: this.id });
  }
  override onBack(_closed: unknown, info?: unknown): void {
    this.say(info === 'read' ? 'Read' : 'Dismissed');
  }
  askAll(): void {
    this.say('');
    for (const text of ['Luci?', 'Casco?']) this.ask(text);
  }
  *ask(text: string): Waiting<void> {
    const yes = yield* this.app.confirm(text);
    this.say(`${String(this.said.innerText)}${text} ${yes ? 'Yes' : 'No'}. `);
  }
  leave(): void {
    this.close();
  }
}
publish('Test.Ride', Ride);
startWith(Ride);
