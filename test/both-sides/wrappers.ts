import type { Waiting } from '../../src/shared/coroutine.ts';
import { wrapperRequirements } from '../../src/shared/widgets/wrappers/requirements.ts';
import { publish } from '../../src/server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../src/server/core/ui/definition.ts';
import { screen } from '../../src/server/core/ui/view.ts';
import '../../src/server/datamap/register.ts';
import { startWith } from './start.ts';

/** An app made of widgets over outside libraries. */

const tree = [
  {
    class: 'Container',
    children: [
      { class: 'Span', name: 'said', innerText: '' },
      { class: 'SignaturePad', name: 'pad', style: { width: '100%', height: '120px' } },
      { class: 'Button', innerText: 'Firmato?', _on: { onClick: 'checkSignature' } },
      { class: 'ClockPicker', name: 'clock', _on: { onChange: 'setClock' } },
      {
        class: 'Swiper',
        name: 'slides',
        _on: { onClick: 'press', onDblclick: 'pressTwice' },
        children: [
          { class: 'Container', innerText: 'Uno', style: { height: '60px' } },
          { class: 'Container', innerText: 'Due', style: { height: '60px' } },
        ],
      },
      {
        class: 'Calendar',
        name: 'calendar',
        calendarOptions: { defaultDate: '2026-05-01', editable: true },
      },
      { class: 'Button', innerText: 'Quando?', _on: { onClick: 'tellRides' } },
      { class: 'ColorPicker', name: 'colour' },
      { class: 'Switch', name: 'open', _on: { onChange: 'paint' } },
    ],
  },
  {
    class: 'DataMap',
    name: 'rides',
    p: [
      { name: 'id', datatype: 'i', pk: true },
      { name: 'title', datatype: 'vc' },
      { name: 'start', datatype: 'dt' },
      { name: 'end', datatype: 'dt' },
    ],
    feeds: { calendar: ['id', 'title', 'start', 'end'] },
  },
  {
    class: 'DataMap',
    name: 'meeting',
    p: [
      { name: 'time', datatype: 'ti' },
      { name: 'colour', datatype: 'vc' },
      { name: 'open', datatype: 'b' },
      { name: 'slide', datatype: 'i' },
    ],
    fills: { clock: 'time', colour: 'colour', open: 'open', slides: 'slide' },
  },
] as const satisfies readonly Definition[];

const { SignaturePad, ClockPicker, ColorPicker, Switch, Swiper, Calendar } = wrapperRequirements;

class Desk extends screen(tree) implements HandlersOf<typeof tree> {
  static override requirements = {
    ...SignaturePad,
    ...ClockPicker,
    ...ColorPicker,
    ...Switch,
    ...Swiper,
    ...Calendar,
  };
  declare presses: number;

  override onLoad(): void {
    this.presses = 0;
    this.meeting.add({ time: new Date(1970, 0, 1, 8, 15), colour: '#C14242', open: false, slide: 1 });
    this.meeting.position = 0;
    for (const [id, title] of ['Lago', 'Bosco'].entries()) {
      this.rides.add({ id, title, start: new Date(2026, 4, 5, 9), end: new Date(2026, 4, 5, 11) });
    }
  }

  /** What has come here, for the test to read. */
  say(text: string): void {
    this.said.innerText = text;
  }
  *checkSignature(): Waiting<void> {
    this.say((yield* this.pad.isEmpty()) ? 'Manca la firma' : 'Firmato');
  }
  paint(): void {
    this.meeting.row!.colour = 'teal';
    this.slides.spaceBetween = 5;
  }
  setClock(): void {
    const { time, colour, open, slide } = this.meeting.row!;
    this.say(`Alle ${time!.getHours()}:${time!.getMinutes()} in ${colour}, ${open}, ${slide}`);
  }
  press(): void {
    this.say(`${++this.presses} tocchi`);
  }
  pressTwice(): void {
    this.presses += 2;
  }
  tellRides(): void {
    this.say(this.rides.rows.map((ride) => `${ride!.title} ${ride!.start!.getDate()}`).join(', '));
  }
}
publish('Test.Desk', Desk);
startWith(Desk);
