import type { Waiting } from '../../src/shared/coroutine.ts';
import { mdRequirements } from '../../src/shared/widgets/md/requirements.ts';
import { publish } from '../../src/server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../src/server/core/ui/definition.ts';
import { screen } from '../../src/server/core/ui/view.ts';
import { ride, writeRide } from './departure.ts';
import { startWith } from './start.ts';

/** An app made of the widgets of the material family. */

const way = { class: 'MDToggle', type: 'radio', group: 'way', _on: { onChange: 'tellWay' } } as const;

const bike = (name: string) =>
  ({ class: 'MDTableRow', children: [{ class: 'MDTableCell', nonNumeric: true, innerText: name }] }) as const;

const tree = [
  {
    class: 'Container',
    children: [
      { ...way, name: 'mail', label: 'Mail', checked: true },
      { ...way, name: 'phone', label: 'Phone' },
      { ...way, name: 'post', label: 'Post' },
      { class: 'MDInput', name: 'start', type: 'datetime-local', label: 'Start', floatingLabel: true },
      { class: 'MDToggle', name: 'open', type: 'switch', label: 'Open' },
      { class: 'MDButton', btnType: 'raised', innerText: 'Save', _on: { onClick: 'store' } },
      {
        class: 'MDDataTable',
        selectable: true,
        children: [{ class: 'MDTableSection', type: 'body', children: [bike('Enduro'), bike('Gravel')] }],
      },
      { class: 'MDButton', innerText: 'Help', _on: { onClick: 'explain' } },
      { class: 'MDDialog', name: 'help', visible: false, innerText: 'One way is enough' },
      { class: 'MDButton', innerText: 'Leave', _on: { onClick: 'leave' } },
      { class: 'MDText', name: 'said', type: 'p', innerText: '' },
    ],
  },
  { ...ride, fills: { start: 'Start', open: 'Open' } },
] as const satisfies readonly Definition[];

class Settings extends screen(tree) implements HandlersOf<typeof tree> {
  static override requirements = mdRequirements;

  override *onLoad(): Waiting<void> {
    yield* writeRide(this.app);
    yield* this.ride.load();
  }
  tellWay(): void {
    const { mail, phone, post } = this;
    const on = [mail, phone, post].filter(({ checked }) => checked);
    this.said.innerText = `By ${on.map(({ label }) => label).join(' and ')}`;
  }
  *store(): Waiting<void> {
    yield* this.ride.save();
    yield* this.ride.load();
    const { Start, Open } = this.ride.row!;
    this.said.innerText = `Saved ${Start?.toISOString()}, ${Open}`;
  }
  explain(): void {
    this.help.visible = true;
  }
  leave(): void {
    this.close();
  }
}
publish('Test.Settings', Settings);
startWith(Settings);
