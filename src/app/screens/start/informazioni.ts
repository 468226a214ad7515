import type { Waiting } from '../../../shared/coroutine.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../../server/core/ui/definition.ts';
import { Dispositivo } from '../../documents/dispositivo.ts';
import { settings } from '../../settings.ts';
import { clubScreen } from '../screen.ts';
import { page } from '../shared/page.ts';

const row = <const N extends string, const L extends string>(
  name: N,
  label: L,
  innerText: string,
  visible = false,
) =>
  ({
    class: 'IonItem',
    type: 'default',
    name,
    visible,
    children: [{ class: 'IonLabel', name: label, innerText }],
  }) as const;

const tree = [
  page('IonNavlbar', 'Informazioni', [
    {
      class: 'IonList',
      name: 'IonList',
      className: 'narrow',
      children: [
        row('Versione', 'VersioneApp', 'v. app 1.2.0', true),
        row('Nome', 'VersioneApp', 'Nome'),
        row('OS', 'Os', 'os'),
        row('VersioneOS', 'VersioneOS', '6.0'),
        row('Lingua', 'Lingua', 'it-IT'),
        {
          class: 'IonItem',
          type: 'default',
          name: 'Tarsa1',
          className: 'margin-top-40 text-center border-none',
          opens: settings.makerUrl,
          _on: { onClick: 'openMaker' },
          children: [{ class: 'IonLabel', name: 'Tarsa', innerText: `powered by ${settings.maker}` }],
        },
      ],
    },
  ]),
  { class: 'Collection', name: 'dmDispositivo', of: () => Dispositivo },
] as const satisfies readonly Definition[];

/** The app, and the phone on which the member uses it. */
export class Informazioni extends clubScreen(tree) implements HandlersOf<typeof tree> {
  override *onLoad(): Waiting<void> {
    const { Nome, OS, VersioneOS, Lingua } = this.IonList;
    const { columns } = this.dmDispositivo.schema!;
    columns['Nome']!.addElement(Nome.VersioneApp);
    columns['OS']!.addElement(OS.Os);
    columns['OSVersione']!.addElement(VersioneOS.VersioneOS);
    columns['Lingua']!.addElement(Lingua.Lingua);
    const phone = yield* this.member.getDispositivo();
    if (!phone) return; // nobody registers a browser
    this.dmDispositivo.document = phone;
    Nome.visible = Boolean(phone.Nome);
    OS.visible = Boolean(phone.OS);
    VersioneOS.visible = Boolean(phone.OSVersione);
    Lingua.visible = Boolean(phone.Lingua);
  }
  *openMaker(): Waiting<void> {
    yield* this.app.open(settings.makerUrl);
  }
}
publish('Informazioni', Informazioni);
